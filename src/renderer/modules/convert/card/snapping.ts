// How a dragged image or handle is drawn to the edges and centre lines of the crop frame.

import type { BleedRect } from "@shared/bleed";
import type { BoardItem } from "@shared/types";
import { displayedBox } from "../boards/operations";
import type { BoardLayout, Point } from "./geometry";

/** In board pixels. */
const SNAP_TOLERANCE = 6;

/** The lines of the frame that something has snapped to: a vertical one's x, a horizontal one's y. */
export interface Guides {
  v?: number;
  h?: number;
}

interface Snapped {
  position: Point;
  guides: Guides;
}

export function snapImage(centre: Point, item: BoardItem, { crop, cropScale }: BoardLayout): Snapped {
  const box = displayedBox(item);
  const x = snapSpan(centre.x, (box.width * cropScale) / 2, crop.x, crop.width);
  const y = snapSpan(centre.y, (box.height * cropScale) / 2, crop.y, crop.height);
  return {
    position: { x: x?.centre ?? centre.x, y: y?.centre ?? centre.y },
    guides: { v: x?.line, h: y?.line },
  };
}

/** An edge wins over the centre line, even where that is nearer. */
function snapSpan(centre: number, halfLength: number, start: number, length: number) {
  const edges = [
    { line: start, centre: start + halfLength },
    { line: start + length, centre: start + length - halfLength },
  ];
  const middle = { line: start + length / 2, centre: start + length / 2 };
  const distance = (stop: typeof middle) => Math.abs(stop.centre - centre);
  return nearest(edges, distance) ?? nearest([middle], distance);
}

/** `handle` is its name, such as "top-center" or "middle-right". */
export function snapSide(at: Point, handle: string, item: BoardItem, { crop }: BoardLayout): Snapped {
  if (isSlanted(item)) return { position: at, guides: {} };

  // Handles are named for the image's own sides, and after a quarter turn its left one moves up and down.
  const isOnItsSide = item.rotation % 180 > 45;
  const movesInX = /left|right/.test(handle) !== isOnItsSide;
  const lines = linesOf(crop);
  const v = movesInX ? nearest(lines.x, (line) => Math.abs(line - at.x)) : undefined;
  const h = movesInX ? undefined : nearest(lines.y, (line) => Math.abs(line - at.y));
  return { position: { x: v ?? at.x, y: h ?? at.y }, guides: { v, h } };
}

/** A corner keeps the image's proportions: it moves on the line through the opposite one, which stays. */
export function snapCorner(at: Point, opposite: Point, item: BoardItem, layout: BoardLayout): Snapped {
  if (isSlanted(item)) return { position: at, guides: {} };

  const { width, height } = displayedBox(item);
  const diagonal = Math.hypot(width, height);
  const step = {
    x: (at.x < opposite.x ? -width : width) / diagonal,
    y: (at.y < opposite.y ? -height : height) / diagonal,
  };
  const length = Math.hypot(at.x - opposite.x, at.y - opposite.y);
  const lines = linesOf(layout.crop);
  const stops = [
    ...lines.x.map((line) => (line - opposite.x) / step.x),
    ...lines.y.map((line) => (line - opposite.y) / step.y),
  ].filter((stop) => Math.abs(stop - length) <= SNAP_TOLERANCE);

  // The outermost: at a nearer one, a strip along the other edge would stay open.
  const snapped = stops.length > 0 ? Math.max(...stops) : length;
  const position = { x: opposite.x + snapped * step.x, y: opposite.y + snapped * step.y };
  const isMet = (line: number, place: number) => Math.abs(line - place) < layout.cropScale / 2;
  return {
    position,
    guides: {
      v: lines.x.find((line) => isMet(line, position.x)),
      h: lines.y.find((line) => isMet(line, position.y)),
    },
  };
}

/** The edges of the image then do not run along the frame. */
function isSlanted({ rotation }: BoardItem): boolean {
  return rotation % 90 > 0.001;
}

function linesOf({ x, y, width, height }: BleedRect) {
  return { x: [x, x + width, x + width / 2], y: [y, y + height, y + height / 2] };
}

/** Of those within reach; the earlier of two that are equally near. */
function nearest<T>(candidates: T[], distance: (candidate: T) => number): T | undefined {
  return candidates
    .filter((candidate) => distance(candidate) <= SNAP_TOLERANCE)
    .sort((a, b) => distance(a) - distance(b))[0];
}
