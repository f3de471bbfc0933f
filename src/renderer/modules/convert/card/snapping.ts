// How a dragged image or handle is drawn to the edges and centre lines of the crop frame.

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

/** `handle` is its name, such as "top-left" or "middle-right". */
export function snapHandle(at: Point, handle: string, item: BoardItem, { crop }: BoardLayout): Snapped {
  // At other angles the image's edges do not run along the frame.
  if (item.rotation % 90 > 0.001) return { position: at, guides: {} };

  // Handles are named for the image's own sides, and after a quarter turn its left one moves up and down.
  const sides = [/left|right/.test(handle), /top|bottom/.test(handle)];
  const [movesInX, movesInY] = item.rotation % 180 < 45 ? sides : sides.toReversed();
  const v = movesInX ? nearestLine(at.x, crop.x, crop.width) : undefined;
  const h = movesInY ? nearestLine(at.y, crop.y, crop.height) : undefined;
  return { position: { x: v ?? at.x, y: h ?? at.y }, guides: { v, h } };
}

function nearestLine(at: number, start: number, length: number): number | undefined {
  return nearest([start, start + length, start + length / 2], (line) => Math.abs(line - at));
}

/** Of those within reach; the earlier of two that are equally near. */
function nearest<T>(candidates: T[], distance: (candidate: T) => number): T | undefined {
  return candidates
    .filter((candidate) => distance(candidate) <= SNAP_TOLERANCE)
    .sort((a, b) => distance(a) - distance(b))[0];
}
