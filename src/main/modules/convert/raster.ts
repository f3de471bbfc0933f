// Pictures pass from step to step as bare pixels: encoding a print-sized one takes longer than any step.

import { sharp } from "@main/lib/sharp";
import type { PixelSize } from "@shared/types";
import type { Channels, Sharp } from "sharp";

/** Eight-bit sRGB, with or without alpha. */
export interface Raster extends PixelSize {
  pixels: Buffer;
  channels: Channels;
}

export async function toRaster(picture: Sharp): Promise<Raster> {
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  return { pixels: data, width: info.width, height: info.height, channels: info.channels };
}

export function fromRaster({ pixels, ...raw }: Raster): Sharp {
  return sharp(pixels, { raw, limitInputPixels: false });
}
