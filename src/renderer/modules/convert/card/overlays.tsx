// What a board draws over its image. None of it reaches the exported file.

import { type BleedRect, hasBleed } from "@shared/bleed";
import { shapeCuts, shapeOutlinePath } from "@shared/clip-shape";
import type { BoardClipShape, ClipTemplate } from "@shared/types";
import type Konva from "konva";
import { Image, Line, Rect, Shape } from "react-konva";
import type { BoardLayout } from "./geometry";
import type { Guides } from "./snapping";
import { useOverlayBitmap } from "./use-bitmaps";

export const SELECTION_COLOR = "#3b82f6";
const GUIDE_COLOR = "#f43f5e";
const SHAPE_DASH_COLOR = "#a78bfa";
const DIM_OPACITY = 0.45;

/** Darkens what is not delivered. */
export function DimMask({ layout: { side, deliver } }: { layout: BoardLayout }) {
  const frame = new Path2D();
  frame.rect(deliver.x, deliver.y, deliver.width, deliver.height);
  return <Shape sceneFunc={(context) => dimAround(context, frame, side, side)} />;
}

interface ClipShapePreviewProps {
  shape?: BoardClipShape;
  template?: ClipTemplate;
  layout: BoardLayout;
}

/** Darkens what the shape cuts away. A template brings its own picture of that. */
export function ClipShapePreview({ shape, template, layout: { crop, target } }: ClipShapePreviewProps) {
  const overlay = useOverlayBitmap(template);
  if (!shapeCuts(shape, target)) return null;
  if (shape.kind === "custom") return overlay ? <Image image={overlay} {...crop} /> : null;

  const outline = new Path2D(shapeOutlinePath(shape, crop.width, crop.height));
  const draw = (context: Konva.Context) => {
    dimAround(context, outline, crop.width, crop.height);
    context.strokeStyle = SHAPE_DASH_COLOR;
    context.lineWidth = 1.4;
    context.setLineDash([3, 3]);
    context.stroke(outline);
  };
  return <Shape {...crop} sceneFunc={draw} />;
}

function dimAround(context: Konva.Context, hole: Path2D, width: number, height: number): void {
  const around = new Path2D(hole);
  around.rect(0, 0, width, height);
  context.fillStyle = `rgb(0 0 0 / ${DIM_OPACITY})`;
  context.fill(around, "evenodd");
}

export function FrameLines({ layout, selected }: { layout: BoardLayout; selected: boolean }) {
  return (
    <>
      {hasBleed(layout.bleed) && <Rect {...lineInside(layout.deliver)} stroke="#a1a1aa" />}
      {/* Between the dashes, so that the cut line shows on a grey picture too. */}
      <Rect {...lineInside(layout.crop)} stroke="#ffffffb3" />
      <Rect {...lineInside(layout.crop)} stroke={selected ? SELECTION_COLOR : "#71717a"} dash={[4, 4]} />
    </>
  );
}

function lineInside({ x, y, width, height }: BleedRect): Konva.RectConfig {
  return { x: x + 0.5, y: y + 0.5, width: width - 1, height: height - 1, strokeWidth: 1 };
}

export function GuideLines({ guides: { v, h }, side }: { guides: Guides; side: number }) {
  return (
    <>
      {v !== undefined && <Line points={[v, 0, v, side]} stroke={GUIDE_COLOR} strokeWidth={1} />}
      {h !== undefined && <Line points={[0, h, side, h]} stroke={GUIDE_COLOR} strokeWidth={1} />}
    </>
  );
}
