// What the toolbar can do to a board. An image is scaled and flipped along its own axes, turned about its
// centre, and then moved; card and export both draw in that order. No operation changes its argument.

import type { BoardItem, BoardOp, PixelSize } from "@shared/types";

export const SCALE_MIN = 0.01;
const SCALE_MAX = 20;
/** A narrow strip needs more than `SCALE_MAX` just to cover the frame, and must be able to grow from there. */
const MAX_TIMES_COVER = 2;
const MAX_PERCENT = 2000;
export const DEFAULT_ROTATE_STEP_DEG = 45;

/** Left or top, centre, right or bottom. */
export type Alignment = -1 | 0 | 1;

const OPERATIONS: Record<BoardOp, (item: BoardItem, target: PixelSize) => BoardItem> = {
  cover: applyCover,
  contain: applyContain,
  stretch: applyStretch,
  reset: applyReset,
  center: (item, target) => applyAlign(item, target, 0, 0),
  "rotate-cw": (item) => applyRotation(item, DEFAULT_ROTATE_STEP_DEG),
  "rotate-ccw": (item) => applyRotation(item, -DEFAULT_ROTATE_STEP_DEG),
  "flip-h": (item) => ({ ...item, flipX: !item.flipX }),
  "flip-v": (item) => ({ ...item, flipY: !item.flipY }),
};

export function applyOp(item: BoardItem, op: BoardOp, target: PixelSize): BoardItem {
  return OPERATIONS[op](item, target);
}

/** At its present angle, the image leaves no corner of the frame open. */
function applyCover(item: BoardItem, target: PixelSize): BoardItem {
  const needed = rotatedBBox(target.width, target.height, item.rotation);
  return layOut(item, Math.max(needed.width / item.proxyWidth, needed.height / item.proxyHeight));
}

function applyContain(item: BoardItem, target: PixelSize): BoardItem {
  const box = rotatedBBox(item.proxyWidth, item.proxyHeight, item.rotation);
  return layOut(item, Math.min(target.width / box.width, target.height / box.height));
}

/** The box around the turned image becomes the frame. At angles where no such image exists, it covers. */
function applyStretch(item: BoardItem, target: PixelSize): BoardItem {
  const { cos, sin } = absoluteTurn(item.rotation);
  const determinant = cos ** 2 - sin ** 2;
  const width = (target.width * cos - target.height * sin) / determinant;
  const height = (target.height * cos - target.width * sin) / determinant;
  const isSolved = Math.abs(determinant) > 1e-6 && width > 0 && height > 0;
  return isSolved
    ? layOut(item, width / item.proxyWidth, height / item.proxyHeight)
    : applyCover(item, target);
}

function applyReset(item: BoardItem, target: PixelSize): BoardItem {
  return applyCover({ ...item, rotation: 0, flipX: false, flipY: false, clipShape: undefined }, target);
}

/** Centres the image at a scale that counts as 100 % from now on. */
function layOut(item: BoardItem, scaleX: number, scaleY = scaleX): BoardItem {
  return { ...item, scaleX, scaleY, baseScaleX: scaleX, baseScaleY: scaleY, offsetX: 0, offsetY: 0 };
}

/** Clockwise; a negative angle turns the other way. */
export function applyRotation(item: BoardItem, degrees: number): BoardItem {
  return { ...item, rotation: normalizeAngle(item.rotation + degrees) };
}

/** Lays the chosen side of the image on that side of the frame, whichever of the two is larger. */
export function applyAlign(item: BoardItem, target: PixelSize, h: Alignment, v: Alignment): BoardItem {
  const box = displayedBox(item);
  return {
    ...item,
    offsetX: h && (h * (target.width - box.width)) / 2,
    offsetY: v && (v * (target.height - box.height)) / 2,
  };
}

/** Every step adds the same amount, a percentage of the base scale, however large the image already is. */
export function applyStepScale(
  item: BoardItem,
  target: PixelSize,
  direction: 1 | -1,
  stepPct: number,
): BoardItem {
  const limit = Math.max(SCALE_MAX, MAX_TIMES_COVER * applyCover(item, target).scaleX);
  // A handle or a typed percentage can take an image beyond the limit, and a step must not pull it back.
  const step = (scale: number, base = scale) =>
    clamp(scale + (direction * base * stepPct) / 100, SCALE_MIN, Math.max(limit, scale));
  return { ...item, scaleX: step(item.scaleX, item.baseScaleX), scaleY: step(item.scaleY, item.baseScaleY) };
}

/** The width becomes that percentage of the base scale, and the image keeps its present proportions. */
export function applyPercentScale(item: BoardItem, percent: number): BoardItem {
  const scaleX = ((item.baseScaleX ?? item.scaleX) * clamp(percent, 1, MAX_PERCENT)) / 100;
  return { ...item, scaleX, scaleY: (scaleX * item.scaleY) / item.scaleX };
}

export function scalePercent({ scaleX, baseScaleX = scaleX }: BoardItem): number {
  return Math.round((scaleX / baseScaleX) * 100);
}

export function templateIdOf({ clipShape }: BoardItem): number | undefined {
  return clipShape?.kind === "custom" ? clipShape.templateId : undefined;
}

/** The upright box around the image as it lies, in target pixels. */
export function displayedBox(item: BoardItem): PixelSize {
  return rotatedBBox(item.proxyWidth * item.scaleX, item.proxyHeight * item.scaleY, item.rotation);
}

function rotatedBBox(width: number, height: number, rotationDeg: number): PixelSize {
  const { cos, sin } = absoluteTurn(rotationDeg);
  return { width: width * cos + height * sin, height: width * sin + height * cos };
}

function absoluteTurn(degrees: number) {
  const radians = (degrees * Math.PI) / 180;
  return { cos: Math.abs(Math.cos(radians)), sin: Math.abs(Math.sin(radians)) };
}

/** Within [0, 360), and without the dust of many small steps: only an exact right angle exports unblurred. */
export function normalizeAngle(degrees: number): number {
  const microdegrees = Math.round(degrees * 1e6);
  return (((microdegrees % 360e6) + 360e6) % 360e6) / 1e6;
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(Math.max(value, min), max);
}
