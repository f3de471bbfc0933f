/*
 * Draws a shape as a small line icon, with the user's own radius but a fixed octagon depth.
 */
import { shapeOutlinePath } from "@shared/clip-shape";
import { buildShape, type ShapeKind, type ShapeParams } from "./rules";

const TEMPLATE_OUTLINE = "M7.5 .5 13 2.5 14.5 8 10.5 13.5 5 14 1 9.5 2.5 3.5Z";

export function ShapePickerIcon({ kind, params }: { kind: ShapeKind; params: ShapeParams }) {
  return (
    <svg aria-hidden viewBox="-1 -1 17 17" className="size-3.5 shrink-0 fill-none stroke-current">
      <path d={outlineOf(kind, params)} strokeWidth={1.3} strokeLinejoin="round" />
    </svg>
  );
}

function outlineOf(kind: ShapeKind, params: ShapeParams): string {
  if (kind === "custom") return TEMPLATE_OUTLINE;
  // So small an octagon is recognised at one depth only.
  const shape = buildShape(kind, { ...params, ocDepth: params.ocRot === 45 ? 0 : 27 });
  // `buildShape` gives undefined for a square, so the kind is named here. The outline fills 15 by
  // 15 units, and the view box leaves one unit around it for the stroke.
  return shapeOutlinePath(shape ?? { kind: "square" }, 15, 15);
}
