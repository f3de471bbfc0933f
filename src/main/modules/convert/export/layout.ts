// Where a board's image lies on the canvas. As on the board, it is scaled along its own axes, mirrored,
// turned about its centre and then moved.

import { hairlinePx } from "@shared/board-edges";
import { AppError } from "@shared/errors";
import type { BoardItem, PixelSize } from "@shared/types";
import type { Region } from "sharp";

/** Less than a tenth of a pixel along the largest print: such a turn would only blur it. */
const RIGHT_ANGLE_TOLERANCE_DEG = 0.001;
/** Interpolation at the canvas's edge needs the pixels just beyond it. */
const MARGIN_PX = 3;

export interface Layout {
  /** The size of the whole image at the board's scale. */
  scaled: PixelSize;
  /** The part of that which can reach the canvas. Only this is ever computed. */
  part: Region;
  /** Clockwise. */
  angleDeg: number;
  /** What the canvas shows of the part, once that is mirrored and turned. */
  visible: Region;
  /** The gaps to the canvas's edges that no board shows. The image's outermost pixels fill them. */
  hairlines: Sides;
  /** The canvas that stays uncovered around it. */
  margins: Sides;
}

type Sides = Record<"left" | "top" | "right" | "bottom", number>;

interface Point {
  x: number;
  y: number;
}

/** Null when nothing of the image lies on the canvas. */
export function layOut(board: BoardItem, canvas: PixelSize): Layout | null {
  const pose = new Pose(board, canvas);
  const reach = boundsOf(cornersOf(canvas).map((corner) => pose.toImage(corner)));
  const part = intersect(grow(reach, MARGIN_PX), pose.scaled);
  if (!part) return null;

  const turned = pose.frameOf(part);
  const covered = intersect(turned, canvas);
  if (!covered) return null;

  const { left, top, width, height } = covered;
  const gaps = { left, top, right: canvas.width - left - width, bottom: canvas.height - top - height };
  // An image at a slant meets an edge with a corner only.
  const limitPx = pose.angleDeg % 90 === 0 ? hairlinePx(canvas) : 0;
  return {
    scaled: pose.scaled,
    part,
    angleDeg: pose.angleDeg,
    visible: { left: left - turned.left, top: top - turned.top, width, height },
    hairlines: keepSides(gaps, (gap) => gap <= limitPx),
    margins: keepSides(gaps, (gap) => gap > limitPx),
  };
}

function keepSides({ left, top, right, bottom }: Sides, test: (gap: number) => boolean): Sides {
  const keep = (gap: number) => (test(gap) ? gap : 0);
  return { left: keep(left), top: keep(top), right: keep(right), bottom: keep(bottom) };
}

/** The way between the scaled image's pixels and the canvas's. */
class Pose {
  readonly scaled: PixelSize;
  readonly angleDeg: number;
  private readonly centre: Point;
  private readonly mirror: Point;

  constructor(board: BoardItem, canvas: PixelSize) {
    const width = Math.round(board.proxyWidth * board.scaleX);
    const height = Math.round(board.proxyHeight * board.scaleY);
    const { offsetX, offsetY, rotation } = board;
    if (![width, height, offsetX, offsetY, rotation].every(Number.isFinite) || width < 1 || height < 1) {
      throw new AppError("E_PARAM", "画板的缩放或位置无效，请重置该画板后重试");
    }

    const rightAngle = Math.round(rotation / 90) * 90;
    this.angleDeg =
      (Math.abs(rotation - rightAngle) <= RIGHT_ANGLE_TOLERANCE_DEG ? rightAngle : rotation) % 360;
    this.scaled = { width, height };
    this.centre = { x: canvas.width / 2 + offsetX, y: canvas.height / 2 + offsetY };
    this.mirror = { x: board.flipX ? -1 : 1, y: board.flipY ? -1 : 1 };
  }

  toImage({ x, y }: Point): Point {
    const { centre, mirror, scaled } = this;
    const unturned = turn({ x: x - centre.x, y: y - centre.y }, -this.angleDeg);
    return { x: scaled.width / 2 + unturned.x * mirror.x, y: scaled.height / 2 + unturned.y * mirror.y };
  }

  /** Where on the canvas the picture belongs that libvips makes of a part by mirroring and turning it. */
  frameOf(part: Region): Region {
    const { centre, mirror, scaled, angleDeg } = this;
    // The part's top-left corner after the mirroring, from the image's centre.
    const corner = {
      x: mirror.x * (part.left + part.width / 2 - scaled.width / 2) - part.width / 2,
      y: mirror.y * (part.top + part.height / 2 - scaled.height / 2) - part.height / 2,
    };
    // At any other than a right angle, libvips turns about the middle of the first pixel, not its corner.
    const pivot = angleDeg % 90 === 0 ? 0 : 0.5;
    const origin = turn({ x: corner.x + pivot, y: corner.y + pivot }, angleDeg);
    const box = boundsOf(cornersOf(part).map((point) => turn(point, angleDeg)));
    return {
      left: Math.round(centre.x + origin.x - pivot) + Math.round(box.left),
      top: Math.round(centre.y + origin.y - pivot) + Math.round(box.top),
      // libvips rounds these too, and refuses to cut beyond its own result: a tie goes down.
      width: Math.floor(box.width + 0.499),
      height: Math.floor(box.height + 0.499),
    };
  }
}

/** Clockwise about the origin, and free of rounding errors at right angles. */
function turn({ x, y }: Point, angleDeg: number): Point {
  const radians = (angleDeg * Math.PI) / 180;
  const exact = angleDeg % 90 === 0 ? Math.round : Number;
  const [cos, sin] = [exact(Math.cos(radians)), exact(Math.sin(radians))];
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

function cornersOf({ width, height }: PixelSize): Point[] {
  return [0, width].flatMap((x) => [0, height].map((y) => ({ x, y })));
}

function boundsOf(points: Point[]): Region {
  const xs = points.map(({ x }) => x);
  const ys = points.map(({ y }) => y);
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return { left, top, width: Math.max(...xs) - left, height: Math.max(...ys) - top };
}

/** In whole pixels. */
function grow({ left, top, width, height }: Region, marginPx: number): Region {
  return {
    left: Math.floor(left) - marginPx,
    top: Math.floor(top) - marginPx,
    width: Math.ceil(width) + 2 * marginPx,
    height: Math.ceil(height) + 2 * marginPx,
  };
}

function intersect(region: Region, within: PixelSize): Region | null {
  const left = Math.max(region.left, 0);
  const top = Math.max(region.top, 0);
  const width = Math.min(region.left + region.width, within.width) - left;
  const height = Math.min(region.top + region.height, within.height) - top;
  return width > 0 && height > 0 ? { left, top, width, height } : null;
}
