// The only door to libvips. `sharp` decodes photographs and designs, whoever made them; `drawSvg` draws SVG.

// biome-ignore lint/style/noRestrictedImports: this is the door
import libvips, { type Channels, type Sharp, type SharpOptions } from "sharp";
import { readInWords } from "./decode-error";
import { assertPictureBytes, assertPictureFile, type PictureFormat } from "./picture-file";
import { extraSamplesOf } from "./tiff-tags";
import { forEachStretch } from "./time-slice";

// libvips caches operations by file name and keeps those files open. A replaced picture would be
// served from the cache, and Windows refuses to move or delete a file that is still open.
libvips.cache(false);
// Also stops a file that is exchanged after its check, or named as a layer of `composite`.
libvips.block({ operation: ["VipsForeignLoadSvgFile"] });

const UNCOMPRESSED = { compression: "none" } as const;
/** Photoshop allows 56. */
const MAX_CHANNELS = 64;

/** The methods with which a pipeline begins to read its input. */
const READERS = ["metadata", "stats", "toBuffer", "toFile", "toUint8Array"] as const;

/**
 * The library's own function, except that the pipeline fails unless a path names a regular file and the
 * content, of a file or a buffer, is one of `SUPPORTED_FORMATS`. Raw pixels and new canvases always pass.
 * A picture of our own above libvips' pixel limit takes `limitInputPixels: false`, as usual.
 */
export function sharp(input: string | Uint8Array | SharpOptions, options?: SharpOptions): Sharp {
  const isEncoded = typeof input === "string" || input instanceof Uint8Array;
  if (!isEncoded) return libvips(input);

  const pipeline = libvips(input, options);
  if (typeof input === "string") return guard(pipeline, () => assertPictureFile(input));
  return options?.raw ? pipeline : guard(pipeline, () => assertPictureBytes(input));
}

/**
 * For our own drawings only: nothing can end it. It takes the text and never a path: without a place on the
 * disk, an SVG cannot draw the files around it.
 */
export function drawSvg(svg: string | Uint8Array, options?: SharpOptions): Sharp {
  return libvips(Buffer.from(svg), options);
}

/** The picture turned upright and scaled, up or down, so that its longer edge is `edgePx`. */
export function uprightWithin(source: string | Buffer, edgePx: number): Sharp {
  return sharp(source).autoOrient().resize(edgePx, edgePx, { fit: "inside" });
}

/** The check waits for the first read, so that a refusal arrives the way every other decoding error does. */
function guard(pipeline: Sharp, check: () => PictureFormat | Promise<PictureFormat>): Sharp {
  const clone = pipeline.clone.bind(pipeline);
  pipeline.clone = () => guard(clone(), check);

  for (const reader of READERS) {
    const read = pipeline[reader];
    Reflect.set(pipeline, reader, async (...args: unknown[]) => {
      // The caller may go on to change the pipeline during the check. A clone would copy all its buffers.
      const options = { ...Reflect.get(pipeline, "options") };
      const asItIsNow = Object.create(pipeline, { options: { value: options } });
      const format = await check();
      // Many cameras and editors leave surplus bytes between the blocks of a JPEG, which libvips only warns
      // of. One that is cut short is an error.
      if (format === "jpeg") options.input = { ...options.input, failOn: "error" };
      if (format === "tiff" || format === "deepGreyPng") {
        options.input = await readInWords(() => inPlainForm(options.input));
      }
      return readInWords(() => Reflect.apply(read, asItIsNow, args));
    });
  }
  return pipeline;
}

/** As the library keeps it. */
type Input = SharpOptions & { file?: string; buffer?: Uint8Array };

/**
 * libvips takes any extra channel for alpha, such as a saved selection or a spot colour, scales Lab wrongly,
 * and leaves out the profile of a grey with 16 bits. Such a picture goes on in an ordinary form.
 */
async function inPlainForm(input: Input): Promise<Input> {
  const { file, ...rest } = input;
  const source = file ?? input.buffer ?? "";
  const { failOn, limitInputPixels } = input;
  let picture = libvips(source, { failOn, limitInputPixels, limitInputChannels: MAX_CHANNELS });
  const { format, space, depth, icc, density, resolutionUnit, orientation } = await picture.metadata();
  const extraSamples = format === "tiff" ? await extraSamplesOf(source) : [];

  if (space === "grey16" && icc) {
    const shallow = await picture.toColourspace("b-w").keepIccProfile().tiff(UNCOMPRESSED).toBuffer();
    picture = libvips(shallow, { limitInputPixels });
  } else if (!extraSamples.includes(0) && !(space === "lab" && depth === "uchar")) {
    return input;
  }

  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  const colours = info.channels - extraSamples.length;
  const channels = extraSamples[0] ? colours + 1 : colours;
  const raw = { width: info.width, height: info.height, channels: channels as Channels };
  const plain = libvips(await keepChannels(data, info.channels, channels), { raw, limitInputPixels });
  plain.withMetadata({ density: resolutionUnit && density, orientation });
  const encoded = format === "png" ? plain.png({ compressionLevel: 1 }) : plain.tiff(UNCOMPRESSED);
  return { ...rest, buffer: await encoded.toBuffer() };
}

/** The first `kept` of each pixel's channels. */
async function keepChannels(data: Uint8Array, channels: number, kept: number): Promise<Uint8Array> {
  if (kept === channels) return data;
  const pixels = new Uint8Array((data.length / channels) * kept);
  await forEachStretch(data.length / channels, (start, end) => {
    for (let index = start; index < end; index++) {
      for (let channel = 0; channel < kept; channel++)
        pixels[index * kept + channel] = data[index * channels + channel] ?? 0;
    }
  });
  return pixels;
}
