import { sharp } from "@main/lib/sharp";

/** The published values with which CLIP was trained, for red, green and blue. */
const CLIP_MEAN = [0.48145466, 0.4578275, 0.40821073] as const;
const CLIP_STD = [0.26862954, 0.26130258, 0.27577711] as const;

/** The model's input for the image's centred square: its red plane, then the green, then the blue. */
export async function preprocessImage(bytes: Buffer, side: number): Promise<Float32Array> {
  const image = await withoutAlpha(bytes);
  const pixels = await image.resize(side, side, { fit: "cover" }).toColourspace("srgb").raw().toBuffer();

  const area = side * side;
  const planes = new Float32Array(3 * area);
  for (const channel of [0, 1, 2] as const) {
    const mean = CLIP_MEAN[channel];
    const deviation = CLIP_STD[channel];
    for (let index = 0; index < area; index++) {
      planes[channel * area + index] = ((pixels[index * 3 + channel] ?? 0) / 255 - mean) / deviation;
    }
  }
  return planes;
}

/** Needs a pass of its own: sharp resizes before it drops alpha, and that turns transparent pixels black. */
async function withoutAlpha(bytes: Buffer) {
  const image = sharp(bytes);
  if (!(await image.metadata()).hasAlpha) return image;

  const { data, info } = await image.removeAlpha().raw().toBuffer({ resolveWithObject: true });
  return sharp(data, { raw: { width: info.width, height: info.height, channels: info.channels } });
}
