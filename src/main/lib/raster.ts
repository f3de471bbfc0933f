// Pixels between two steps of work, unencoded: a PNG in between costs more than most steps.

import type { PixelSize } from "@shared/types";
import type { Channels, KernelEnum, Sharp } from "sharp";
import { sharp } from "./sharp";

/** One byte for each channel of each pixel, rows from top to bottom. */
export interface Raster extends PixelSize {
  data: Uint8Array;
  channels: Channels;
}

/** For a JPEG that is printed: at half the resolution of colour, the encoder's default, a fine red line turns brown. */
export const FULL_COLOUR = { chromaSubsampling: "4:4:4" } as const;

/**
 * For bytes that we encoded ourselves or that were checked when they were read. The decoder's limit of 268
 * megapixels guards against outside files; an upscaled design has up to 284.
 */
export function openOwnPicture(bytes: Buffer): Sharp {
  return sharp(bytes, { limitInputPixels: false });
}

export function openRaster({ data, width, height, channels }: Raster): Sharp {
  const picture = sharp(data, { raw: { width, height, channels }, limitInputPixels: false });
  // Left alone, a single channel comes out as three.
  return channels === 1 ? picture.toColourspace("b-w") : picture;
}

export async function toRaster(picture: Sharp): Promise<Raster> {
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height, channels: info.channels };
}

/** To exactly that size, whatever the proportions. */
export async function stretchRaster(
  raster: Raster,
  { width, height }: PixelSize,
  kernel: keyof KernelEnum = "lanczos3",
): Promise<Raster> {
  if (raster.width === width && raster.height === height) return raster;
  return toRaster(openRaster(raster).resize(width, height, { fit: "fill", kernel }));
}
