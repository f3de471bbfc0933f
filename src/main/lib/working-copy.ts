import type { Metadata } from "sharp";
import { type Raster, toRaster } from "./raster";
import { sharp } from "./sharp";

/** Four times a model's input: what is scaled from here can hardly be told from what the file would give. */
const EDGE_PX = 896;

/**
 * A picture decoded once and shrunk, in sRGB and as it is stored. Decoding is what a large design costs, so
 * whoever needs several small versions of it makes them all from here.
 */
export interface WorkingCopy extends Raster {
  source: string | Buffer;
  /** Of the source. */
  header: Metadata;
}

export async function makeWorkingCopy(source: string | Buffer, edgePx = EDGE_PX): Promise<WorkingCopy> {
  const header = await sharp(source).metadata();
  const shrunk = sharp(source).resize(edgePx, edgePx, { fit: "inside", withoutEnlargement: true });
  return { source, header, ...(await toRaster(shrunk.toColourspace("srgb"))) };
}
