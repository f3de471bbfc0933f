import { openRaster, type Raster } from "@main/lib/raster";
import type { BleedSpec } from "@shared/types";
import type { Sharp } from "sharp";

/**
 * Grows the finished image to the delivery size by a checked bleed. libvips' own ways of extending give,
 * pixel for pixel, the tiles of `buildBleedTiles` that the board previews.
 */
export function applyBleed(cut: Raster, { mode, ...sides }: BleedSpec, background: string): Sharp {
  const picture = openRaster(cut);
  if (mode === "color") return picture.flatten({ background }).extend({ ...sides, background });
  return picture.extend({ ...sides, extendWith: mode === "mirror" ? "mirror" : "copy" });
}
