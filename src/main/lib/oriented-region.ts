// From a pixel mask to the rotated rectangle of a print. Coordinates are pixel indices with y pointing down,
// so a positive angle turns clockwise.

import type { PrintRegion } from "@shared/auto-align";
import type { PixelSize } from "@shared/types";

export interface Component {
  /** Indices into the mask. */
  members: Int32Array;
  count: number;
}

export interface OrientedBox {
  cx: number;
  cy: number;
  /** Along the principal axis, between the outermost pixels: a run of 20 measures 19. */
  w: number;
  h: number;
  /** Of the principal axis, within [0, 180). */
  angleDeg: number;
}

/** In natural logarithms of the aspect ratio. */
const AMBIGUOUS_ASPECT_MARGIN = 0.2;
/** That of a rectangle a tenth longer than wide. */
const MIN_ELONGATION = 0.1;
/** The share of the upright box's area that a turned one must stay below. */
const WORTH_A_TURN = 0.97;

/** The largest regions of non-zero pixels, largest first. Touching at a corner does not join two. */
export function components(
  mask: Uint8Array,
  width: number,
  height: number,
  minCount: number,
  maxKeep: number,
): Component[] {
  const area = width * height;
  const seen = new Uint8Array(area);
  // Each region is a stretch of this list, whose unvisited end is the flood fill's work list.
  const reached = new Int32Array(area);
  let end = 0;
  const reach = (index: number) => {
    if (!mask[index] || seen[index]) return;
    seen[index] = 1;
    reached[end++] = index;
  };

  const found: Component[] = [];
  for (let start = 0; start < area; start++) {
    const first = end;
    reach(start);
    for (let next = first; next < end; next++) {
      const index = reached[next] ?? 0;
      const x = index % width;
      if (x > 0) reach(index - 1);
      if (x < width - 1) reach(index + 1);
      if (index >= width) reach(index - width);
      if (index + width < area) reach(index + width);
    }
    const count = end - first;
    if (count > 0 && count >= minCount) found.push({ members: reached.subarray(first, end), count });
  }
  return found.sort((a, b) => b.count - a.count).slice(0, maxKeep);
}

export function orientedBox(members: Int32Array, width: number): OrientedBox {
  const angle = principalAngle(members, width) ?? tightestAngle(members, width);
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const along = extentOf(members, width, cos, sin);
  const across = extentOf(members, width, -sin, cos);
  return {
    cx: cos * along.middle - sin * across.middle,
    cy: sin * along.middle + cos * across.middle,
    w: along.length,
    h: across.length,
    angleDeg: ((angle * 180) / Math.PI + 180) % 180,
  };
}

/**
 * An axis has no direction, so a box can be read in two ways, a quarter turn apart. The one shaped like the
 * target wins; where the shapes tell nothing, the photo is taken to be upright and the smaller turn wins.
 */
export function orientRegion({ cx, cy, w, h, angleDeg }: OrientedBox, target: PixelSize): PrintRegion {
  const angle = angleDeg > 90 ? angleDeg - 180 : angleDeg;
  const direct = { cx, cy, w, h, angleDeg: angle };
  const swapped = { cx, cy, w: h, h: w, angleDeg: angle > 0 ? angle - 90 : angle + 90 };

  const gap = (region: PrintRegion) =>
    Math.abs(Math.log(region.w / region.h) - Math.log(target.width / target.height));
  if (Math.abs(gap(direct) - gap(swapped)) < AMBIGUOUS_ASPECT_MARGIN) {
    return Math.abs(swapped.angleDeg) < Math.abs(direct.angleDeg) ? swapped : direct;
  }
  return gap(swapped) < gap(direct) ? swapped : direct;
}

/** In radians; null for a region about as wide as high, whose axis the smallest dent would turn anywhere. */
function principalAngle(members: Int32Array, width: number): number | null {
  let [sumX, sumY, sumXX, sumYY, sumXY] = [0, 0, 0, 0, 0];
  for (const index of members) {
    const x = index % width;
    const y = (index - x) / width;
    sumX += x;
    sumY += y;
    sumXX += x * x;
    sumYY += y * y;
    sumXY += x * y;
  }
  const { length } = members;
  const [meanX, meanY] = [sumX / length, sumY / length];
  const covariance = sumXY / length - meanX * meanY;
  const [varianceX, varianceY] = [sumXX / length - meanX ** 2, sumYY / length - meanY ** 2];
  const elongation = Math.hypot(2 * covariance, varianceX - varianceY) / (varianceX + varianceY);
  return elongation > MIN_ELONGATION ? Math.atan2(2 * covariance, varianceX - varianceY) / 2 : null;
}

/** Of the smallest box around the region, in radians. A round one fits every box alike, and stays upright. */
function tightestAngle(members: Int32Array, width: number): number {
  const outline = rowEnds(members, width);
  const areaAt = (angle: number) =>
    extentOf(outline, width, Math.cos(angle), Math.sin(angle)).length *
    extentOf(outline, width, -Math.sin(angle), Math.cos(angle)).length;

  let best = { angle: 0, area: areaAt(0) * WORTH_A_TURN };
  for (let degrees = 0.25; degrees < 90; degrees += 0.25) {
    const angle = (degrees * Math.PI) / 180;
    const area = areaAt(angle);
    if (area < best.area) best = { angle, area };
  }
  return best.angle;
}

/** The first and the last pixel of each row: no others can touch a box. */
function rowEnds(members: Int32Array, width: number): Int32Array {
  const ends: [first: number, last: number][] = [];
  for (const index of members) {
    const y = Math.floor(index / width);
    const row = ends[y];
    if (!row) ends[y] = [index, index];
    else if (index < row[0]) row[0] = index;
    else if (index > row[1]) row[1] = index;
  }
  return Int32Array.from(ends.flat());
}

function extentOf(members: Int32Array, width: number, directionX: number, directionY: number) {
  let [min, max] = [Infinity, -Infinity];
  for (const index of members) {
    const x = index % width;
    const position = x * directionX + ((index - x) / width) * directionY;
    min = Math.min(min, position);
    max = Math.max(max, position);
  }
  return { middle: (min + max) / 2, length: max - min };
}
