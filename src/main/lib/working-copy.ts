import type { Metadata, Sharp } from "sharp";
import { sharp } from "./sharp";

/** Four times a model's input: what is scaled from here can hardly be told from what the file would give. */
const EDGE_PX = 896;

/** Eight-bit sRGB, row by row, with or without alpha. */
export interface Pixels {
  data: Buffer;
  width: number;
  height: number;
  channels: 1 | 2 | 3 | 4;
}

/**
 * A picture decoded once and shrunk, in its stored orientation. Decoding is what a large design costs, so
 * whoever needs several small versions of it makes them all from here.
 */
export interface WorkingCopy extends Pixels {
  source: string | Buffer;
  /** Of the source. */
  header: Metadata;
}

export async function makeWorkingCopy(source: string | Buffer, edgePx = EDGE_PX): Promise<WorkingCopy> {
  const header = await sharp(source).metadata();
  const shrunk = sharp(source).resize(edgePx, edgePx, { fit: "inside", withoutEnlargement: true });
  return { source, header, ...(await toPixels(shrunk)) };
}

export async function toPixels(pipeline: Sharp): Promise<Pixels> {
  const { data, info } = await pipeline.toColourspace("srgb").raw().toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height, channels: info.channels };
}

export function fromPixels({ data, width, height, channels }: Pixels): Sharp {
  return sharp(data, { raw: { width, height, channels } });
}
