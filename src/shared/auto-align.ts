import type { PixelSize } from "@shared/types";

/** The print on a product photo, as a rotated rectangle in the pixels of the board's proxy image. */
export interface PrintRegion {
  cx: number;
  cy: number;
  /** The extent that corresponds to the target's width; positive, like `h`. */
  w: number;
  h: number;
  /** Clockwise on the screen, within (-90, 90]. */
  angleDeg: number;
}

/** The rectangle to fill, in canvas pixels. */
export interface AutoAlignTarget extends PixelSize {
  x: number;
  y: number;
}

/** The proxy is scaled and turned about its centre, which lies at the canvas centre plus the offset. */
export interface AutoAlignTransform {
  /** Degrees clockwise, within [0, 360). */
  rotation: number;
  scaleX: number;
  scaleY: number;
  offsetX: number;
  offsetY: number;
}

/** Places the image so that its print stands upright, centred on the target, and covers it. */
export function computeAutoAlignTransform(
  region: PrintRegion,
  proxy: PixelSize,
  canvas: PixelSize,
  target: AutoAlignTarget,
): AutoAlignTransform {
  const rotation = ((-region.angleDeg % 360) + 360) % 360;
  // One scale for both axes: scaling comes before turning, so unequal ones would shear the print.
  const scale = Math.max(target.width / region.w, target.height / region.h);
  const printCentre = turnClockwise(
    (region.cx - proxy.width / 2) * scale,
    (region.cy - proxy.height / 2) * scale,
    rotation,
  );

  return {
    rotation,
    scaleX: scale,
    scaleY: scale,
    offsetX: target.x + target.width / 2 - canvas.width / 2 - printCentre.x,
    offsetY: target.y + target.height / 2 - canvas.height / 2 - printCentre.y,
  };
}

function turnClockwise(x: number, y: number, degrees: number): { x: number; y: number } {
  const radians = (degrees * Math.PI) / 180;
  const cos = Math.cos(radians);
  const sin = Math.sin(radians);
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}
