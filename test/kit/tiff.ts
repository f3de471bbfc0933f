/** The ink of every pixel, as the format's numbers. */
export interface TiffContent {
  photometric: number;
  pixel: number[];
  /** What the last channels are: 0 for something other than transparency. */
  extraSamples?: number[];
}

export const [RGB, CMYK, LAB] = [2, 5, 8];
const SIDE = 16;
const HEAD_BYTES = 8;
const SHORT = 3;

/** A plain square as other programs store it, with channels that libvips does not write. */
export function makeTiff({ photometric, pixel, extraSamples = [] }: TiffContent): Buffer {
  const pixels = Buffer.concat(Array.from({ length: SIDE ** 2 }, () => Buffer.from(pixel)));
  const tags = Object.entries({
    256: [SIDE],
    257: [SIDE],
    258: pixel.map(() => 8),
    262: [photometric],
    273: [HEAD_BYTES],
    277: [pixel.length],
    278: [SIDE],
    279: [pixels.length],
    338: extraSamples,
  }).filter(([, values]) => values.length > 0);

  const head = Buffer.from("II*\0\0\0\0\0");
  const directoryAt = HEAD_BYTES + pixels.length;
  head.writeUInt32LE(directoryAt, 4);
  const directory = Buffer.alloc(2 + 12 * tags.length + 4);
  directory.writeUInt16LE(tags.length);
  let farValues = Buffer.alloc(0);
  for (const [index, [tag, values]] of tags.entries()) {
    const at = 2 + 12 * index;
    directory.writeUInt16LE(Number(tag), at);
    directory.writeUInt16LE(SHORT, at + 2);
    directory.writeUInt32LE(values.length, at + 4);
    const bytes = Buffer.from(new Uint16Array(values).buffer);
    if (bytes.length <= 4) {
      bytes.copy(directory, at + 8);
    } else {
      directory.writeUInt32LE(directoryAt + directory.length + farValues.length, at + 8);
      farValues = Buffer.concat([farValues, bytes]);
    }
  }
  return Buffer.concat([head, pixels, directory, farValues]);
}
