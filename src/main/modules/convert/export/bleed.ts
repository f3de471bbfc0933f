import { openRaster, type Raster } from "@main/lib/raster";
import { hasBleed, normalizeBleed, validateBleed } from "@shared/bleed";
import { shapeCuts } from "@shared/clip-shape";
import { AppError } from "@shared/errors";
import type { BleedSpec, BoardItem, PixelSize } from "@shared/types";
import type { Sharp } from "sharp";

/** The normalised bleed, unless it is out of bounds or one of the boards cannot have it. */
export function checkedBleed(asked: BleedSpec, boards: BoardItem[], target: PixelSize): BleedSpec {
  const bleed = normalizeBleed(asked);
  validateBleed(target, bleed);
  if (hasBleed(bleed) && findBleedShapeConflict(boards, target)) {
    throw new AppError(
      "E_BLEED_SHAPE_UNSUPPORTED",
      "异形裁切暂不支持出血/预留边：请先取消异形裁切，或把出血设为 0",
    );
  }
  return bleed;
}

function findBleedShapeConflict(boards: BoardItem[], target: PixelSize): BoardItem | undefined {
  return boards.find(({ clipShape }) => shapeCuts(clipShape, target));
}

/**
 * Grows the finished image to the delivery size by a checked bleed. libvips' own ways of extending give,
 * pixel for pixel, the tiles of `buildBleedTiles` that the board previews.
 */
export function applyBleed(cut: Raster, { mode, ...sides }: BleedSpec, background: string): Sharp {
  const picture = openRaster(cut);
  if (mode === "color") return picture.flatten({ background }).extend({ ...sides, background });
  return picture.extend({ ...sides, extendWith: mode === "mirror" ? "mirror" : "copy" });
}
