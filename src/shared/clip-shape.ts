// The geometry of a board's clip shape. The board's preview and the export's mask are both drawn from
// it, which is what makes them agree.

import type { BoardClipShape, PixelSize } from "@shared/types";

export const MAX_CORNER_PERCENT = 50;
export const MAX_CUT_DEPTH = 0.5;

/** Whether the shape cuts anything away. Only a template does so on a canvas that is not square. */
export function shapeCuts(shape: BoardClipShape | undefined, canvas: PixelSize): shape is BoardClipShape {
  if (!shape || shape.kind === "square") return false;
  return shape.kind === "custom" || canvas.width === canvas.height;
}

/**
 * The outline within a frame at the origin, as an SVG path; empty for a template, which has a mask
 * instead. A shape may come from another machine, so the text holds only numbers computed here.
 */
export function shapeOutlinePath(shape: BoardClipShape, width: number, height: number): string {
  switch (shape.kind) {
    case "square":
      return `M0 0 H${width} V${height} H0 Z`;
    case "circle": {
      const r = Math.min(width, height) / 2;
      return `M${width / 2 - r} ${height / 2} a${r} ${r} 0 1 0 ${2 * r} 0 a${r} ${r} 0 1 0 ${-2 * r} 0 Z`;
    }
    case "roundedRect": {
      const r = (Math.min(width, height) * bounded(shape.radius, MAX_CORNER_PERCENT)) / 100;
      const corner = (dx: number, dy: number) => `a${r} ${r} 0 0 1 ${dx} ${dy}`;
      return (
        `M${r} 0 H${width - r} ${corner(r, r)} V${height - r} ${corner(-r, r)} ` +
        `H${r} ${corner(-r, -r)} V${r} ${corner(r, -r)} Z`
      );
    }
    case "octagon": {
      const vertices = shapePoints(shape, width, height).map(([x, y]) => `${x} ${y}`);
      return `M${vertices.join(" L")} Z`;
    }
    default:
      return "";
  }
}

/** The octagon's vertices, clockwise from the top. */
function shapePoints(
  { cutDepth, rotation }: Extract<BoardClipShape, { kind: "octagon" }>,
  width: number,
  height: number,
): [x: number, y: number][] {
  const depth = bounded(cutDepth, MAX_CUT_DEPTH);
  if (rotation === 45) {
    // Standing on a vertex the octagon is always regular, and the depth only shrinks it.
    const r = (Math.min(width, height) / 2) * (1 - depth);
    return Array.from({ length: 8 }, (_, index) => {
      const angle = ((index - 2) * Math.PI) / 4;
      return [width / 2 + r * Math.cos(angle), height / 2 + r * Math.sin(angle)];
    });
  }

  const cutX = width * depth;
  const cutY = height * depth;
  return [
    [cutX, 0],
    [width - cutX, 0],
    [width, cutY],
    [width, height - cutY],
    [width - cutX, height],
    [cutX, height],
    [0, height - cutY],
    [0, cutY],
  ];
}

/** Within 0 and `max`; what is no finite number counts as 0. */
function bounded(value: number, max: number): number {
  return Number.isFinite(value) ? Math.min(Math.max(value, 0), max) : 0;
}
