// Bleed is the margin that a factory needs around a print. Only the finished size is ever stored; the
// delivery size follows from it here, for the board, the settings and the export alike.

import { shapeCuts } from "@shared/clip-shape";
import { BLEED_MAX_OUTPUT_SIDE } from "@shared/constants";
import { AppError } from "@shared/errors";
import type { BleedMode, BleedSpec, BoardItem, PixelSize } from "@shared/types";

/** In the order in which the forms show them. */
export const BLEED_EDGES = [
  { edge: "top", label: "上" },
  { edge: "right", label: "右" },
  { edge: "bottom", label: "下" },
  { edge: "left", label: "左" },
] as const;

export const BLEED_MODE_LABEL: Record<BleedMode, string> = {
  mirror: "镜像反射",
  extend: "边缘拉伸",
  color: "纯色铺底",
};

export interface BleedRect extends PixelSize {
  x: number;
  y: number;
}

/** One piece of the band: `source` in the finished image, mirrored, then stretched over `dest`. */
export interface BleedTile {
  source: BleedRect;
  /** In the delivery image, in which the finished image lies at (left, top). */
  dest: BleedRect;
  flipX: boolean;
  flipY: boolean;
}

/** Whole, non-negative sides and a known mode, whatever was stored or sent. */
export function normalizeBleed(bleed?: Partial<BleedSpec> | null): BleedSpec {
  const mode = bleed?.mode;
  return {
    top: wholePixels(bleed?.top),
    right: wholePixels(bleed?.right),
    bottom: wholePixels(bleed?.bottom),
    left: wholePixels(bleed?.left),
    mode: mode === "extend" || mode === "color" ? mode : "mirror",
  };
}

function wholePixels(side: unknown): number {
  const pixels = Math.round(Number(side));
  return Number.isFinite(pixels) && pixels > 0 ? pixels : 0;
}

export function hasBleed({ top, right, bottom, left }: BleedSpec): boolean {
  return top > 0 || right > 0 || bottom > 0 || left > 0;
}

/** The delivery size. */
export function bleedOutputSize(finished: PixelSize, { top, right, bottom, left }: BleedSpec): PixelSize {
  return { width: finished.width + left + right, height: finished.height + top + bottom };
}

/** Refuses a normalised bleed that is out of bounds; it is never cut down silently. */
export function validateBleed(finished: PixelSize, bleed: BleedSpec): void {
  // A band takes its pixels from inside the finished image, and must not need more than half of it.
  const limit = Math.floor(Math.min(finished.width, finished.height) / 2);
  const maxEdge = Math.max(bleed.top, bleed.right, bleed.bottom, bleed.left);
  if (maxEdge > limit) {
    throw new AppError("E_BLEED_TOO_LARGE", `出血宽度 ${maxEdge}px 超过上限（成品短边的一半 = ${limit}px）`);
  }

  const { width, height } = bleedOutputSize(finished, bleed);
  if (Math.max(width, height) > BLEED_MAX_OUTPUT_SIDE) {
    throw new AppError(
      "E_BLEED_TOO_LARGE",
      `交付尺寸 ${width}×${height} 超过 ${BLEED_MAX_OUTPUT_SIDE}px 上限，请检查出血设置`,
    );
  }
}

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

/** The bands (left, right, top, bottom), then the corners. A flat colour takes no pixels and has none. */
export function buildBleedTiles(finished: PixelSize, bleed: BleedSpec): BleedTile[] {
  const spec = normalizeBleed(bleed);
  if (spec.mode === "color") return [];

  const [left, across, right] = spansOf(finished.width, spec.left, spec.right, spec.mode);
  const [top, down, bottom] = spansOf(finished.height, spec.top, spec.bottom, spec.mode);
  const tiles = [
    tileOf(left, down),
    tileOf(right, down),
    tileOf(across, top),
    tileOf(across, bottom),
    tileOf(left, top),
    tileOf(right, top),
    tileOf(left, bottom),
    tileOf(right, bottom),
  ];
  return tiles.filter(({ dest }) => dest.width > 0 && dest.height > 0);
}

/** What a tile is along one axis. */
interface Span {
  sourceStart: number;
  sourceLength: number;
  destStart: number;
  destLength: number;
  flip: boolean;
}

/** Along one axis: the band before the image, the image itself, and the band after it. */
function spansOf(length: number, before: number, after: number, mode: BleedMode): [Span, Span, Span] {
  const flip = mode === "mirror";
  const [first, last] = flip ? [before, after] : [1, 1];
  return [
    { sourceStart: 0, sourceLength: first, destStart: 0, destLength: before, flip },
    { sourceStart: 0, sourceLength: length, destStart: before, destLength: length, flip: false },
    { sourceStart: length - last, sourceLength: last, destStart: before + length, destLength: after, flip },
  ];
}

function tileOf(x: Span, y: Span): BleedTile {
  return {
    source: { x: x.sourceStart, y: y.sourceStart, width: x.sourceLength, height: y.sourceLength },
    dest: { x: x.destStart, y: y.destStart, width: x.destLength, height: y.destLength },
    flipX: x.flip,
    flipY: y.flip,
  };
}

/** Whether a size has the ratio that a factory requires; null when there is nothing to compare. */
export function ratioMatches(
  size: PixelSize,
  ratio?: { w: number; h: number } | null,
  tolerance = 0.005,
): boolean | null {
  if (!ratio || ratio.w <= 0 || ratio.h <= 0 || size.height <= 0) return null;
  const target = ratio.w / ratio.h;
  return Math.abs(size.width / size.height - target) / target <= tolerance;
}
