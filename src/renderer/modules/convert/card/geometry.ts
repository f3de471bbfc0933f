// Where things lie on a board. Lengths are in board pixels, from the board's top-left corner.

import { type BleedRect, bleedOutputSize } from "@shared/bleed";
import type { BleedSpec, BoardItem, PixelSize } from "@shared/types";
import { clamp, normalizeAngle, SCALE_MIN } from "../boards/operations";

/** The share of the board's side that the longer side of the delivered area takes. */
export const CROP_RATIO = 0.6;
const PAD_RATIO = 0.2;

export interface Point {
  x: number;
  y: number;
}

/** The same for every board of the grid. */
export interface BoardLayout {
  side: number;
  /** How far handles may reach beyond each edge of the board. */
  pad: number;
  target: PixelSize;
  /** Of the coming export. */
  bleed: BleedSpec;
  /** Board pixels per target pixel. */
  cropScale: number;
  /** The finished size. */
  crop: BleedRect;
  /** The finished size with the bleed around it. */
  deliver: BleedRect;
}

export function boardLayout(side: number, target: PixelSize, bleed: BleedSpec): BoardLayout {
  const delivered = bleedOutputSize(target, bleed);
  const cropScale = (side * CROP_RATIO) / Math.max(delivered.width, delivered.height);
  const width = delivered.width * cropScale;
  const height = delivered.height * cropScale;
  const deliver = { x: (side - width) / 2, y: (side - height) / 2, width, height };
  const crop = {
    x: deliver.x + bleed.left * cropScale,
    y: deliver.y + bleed.top * cropScale,
    width: target.width * cropScale,
    height: target.height * cropScale,
  };
  return { side, pad: Math.round(side * PAD_RATIO), target, bleed, cropScale, crop, deliver };
}

/** The image's centre, scale and angle on the canvas. */
export interface Placement extends Point {
  scaleX: number;
  scaleY: number;
  rotation: number;
}

/** The flips are left to the drawing: a mirrored node would carry its rotation handle upside down. */
export function placementOf(item: BoardItem, { crop, cropScale }: BoardLayout): Placement {
  return {
    x: crop.x + crop.width / 2 + item.offsetX * cropScale,
    y: crop.y + crop.height / 2 + item.offsetY * cropScale,
    scaleX: item.scaleX,
    scaleY: item.scaleY,
    rotation: item.rotation,
  };
}

export function offsetsAt({ x, y }: Point, { crop, cropScale }: BoardLayout) {
  return {
    offsetX: (x - crop.x - crop.width / 2) / cropScale,
    offsetY: (y - crop.y - crop.height / 2) / cropScale,
  };
}

/** The board after a side or corner was dragged. One that was dragged past the opposite edge flips it. */
export function resizedTo(placement: Placement, item: BoardItem, layout: BoardLayout) {
  // The canvas reports a left-right flip as an upside-down one that is turned by half a circle.
  const isTurned = Math.abs(normalizeAngle(placement.rotation - item.rotation) - 180) < 90;
  return {
    ...offsetsAt(placement, layout),
    scaleX: Math.max(SCALE_MIN, Math.abs(placement.scaleX)),
    scaleY: Math.max(SCALE_MIN, Math.abs(placement.scaleY)),
    flipX: item.flipX !== (isTurned !== placement.scaleX < 0),
    flipY: item.flipY !== (isTurned !== placement.scaleY < 0),
  };
}

/** The pixel of the proxy that lies at a point of the board, or the nearest one of its border. */
export function proxyPointAt(point: Point, item: BoardItem, layout: BoardLayout): Point {
  const centre = placementOf(item, layout);
  const dx = (point.x - centre.x) / layout.cropScale;
  const dy = (point.y - centre.y) / layout.cropScale;
  const back = (-item.rotation * Math.PI) / 180;
  const x = (dx * Math.cos(back) - dy * Math.sin(back)) / (item.flipX ? -item.scaleX : item.scaleX);
  const y = (dx * Math.sin(back) + dy * Math.cos(back)) / (item.flipY ? -item.scaleY : item.scaleY);
  return {
    x: clamp(x + item.proxyWidth / 2, 0, item.proxyWidth),
    y: clamp(y + item.proxyHeight / 2, 0, item.proxyHeight),
  };
}
