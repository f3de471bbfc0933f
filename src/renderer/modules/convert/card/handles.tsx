import type { BoardItem } from "@shared/types";
import type Konva from "konva";
import { type RefObject, useMemo, useRef, useState } from "react";
import { Label, Tag, Text, Transformer } from "react-konva";
import { clamp, normalizeAngle } from "../boards/operations";
import { type BoardLayout, type Point, resizedTo } from "./geometry";
import { SELECTION_COLOR } from "./overlays";
import { type Guides, snapCorner, snapSide } from "./snapping";

const RIGHT_ANGLES = [0, 90, 180, 270];
const ROTATER_ICON_SIZE = 20;
const DEGREE_LABEL_WIDTH = 48;

interface HandlesProps {
  transformer: RefObject<Konva.Transformer | null>;
  image: Konva.Node;
  item: BoardItem;
  layout: BoardLayout;
  /** How far the canvas begins outside the board. */
  pad: number;
  onGuides: (guides: Guides) => void;
  onEnd: (patch: Partial<BoardItem>) => void;
}

/** Resize and turn the image. Corners keep its proportions, and Shift turns it by right angles. */
export function Handles({ transformer, image, item, layout, pad, onGuides, onEnd }: HandlesProps) {
  const nodes = useMemo(() => [image], [image]);
  const [turning, setTurning] = useState<DegreeLabelProps | null>(null);
  const hasMoved = useRef(false);
  const isTurning = () => transformer.current?.getActiveAnchor() === "rotater";
  const { side } = layout;

  /** Both points are in the canvas's coordinates. */
  function boundHandle(from: Point, to: Point, event: MouseEvent | TouchEvent): Point {
    if (isTurning()) {
      transformer.current?.rotationSnaps(event.shiftKey ? RIGHT_ANGLES : []);
      return to;
    }
    const handle = transformer.current?.getActiveAnchor() ?? "";
    const at = { x: to.x - pad, y: to.y - pad };
    const opposite = { x: 2 * image.x() - from.x + pad, y: 2 * image.y() - from.y + pad };
    const { position, guides } = /middle|center/.test(handle)
      ? snapSide(at, handle, item, layout)
      : snapCorner(at, opposite, item, layout);
    onGuides(guides);
    return { x: position.x + pad, y: position.y + pad };
  }

  function follow(): void {
    hasMoved.current = true;
    const rotater = isTurning() && transformer.current?.findOne(".rotater")?.getAbsolutePosition();
    if (!rotater) return;
    setTurning({
      degrees: normalizeAngle(image.rotation()),
      x: clamp(rotater.x - pad - DEGREE_LABEL_WIDTH / 2, 2, side - DEGREE_LABEL_WIDTH - 2),
      y: clamp(rotater.y - pad - 32, 2, side - 22),
    });
  }

  function end(): void {
    const rotation = normalizeAngle(image.rotation());
    const placement = { ...image.position(), scaleX: image.scaleX(), scaleY: image.scaleY(), rotation };
    setTurning(null);
    onGuides({});
    if (hasMoved.current) onEnd(isTurning() ? { rotation } : resizedTo(placement, item, layout));
    hasMoved.current = false;
  }

  return (
    <>
      <Transformer
        ref={transformer}
        nodes={nodes}
        anchorSize={6}
        anchorStroke={SELECTION_COLOR}
        borderStroke={SELECTION_COLOR}
        anchorStyleFunc={styleHandle}
        rotateAnchorOffset={22}
        rotateAnchorCursor="grab"
        rotationSnapTolerance={45.5}
        shiftBehavior="none"
        anchorDragBoundFunc={boundHandle}
        onTransform={follow}
        onTransformEnd={end}
      />
      {turning && <DegreeLabel {...turning} />}
    </>
  );
}

/** A handle is small so as to hide little of the image, but takes the pointer well around itself. */
function styleHandle(handle: Konva.Rect): void {
  if (!handle.hasName("rotater")) {
    handle.hitStrokeWidth(10);
    return;
  }
  const size = ROTATER_ICON_SIZE;
  handle.setAttrs({
    width: size,
    height: size,
    offsetX: size / 2,
    offsetY: size / 2,
    cornerRadius: size / 2,
  });
  handle.sceneFunc(drawRotater).hitFunc(drawDisc);
}

function drawRotater(context: Konva.Context, handle: Konva.Shape): void {
  drawDisc(context, handle);
  context.strokeStyle = context.fillStyle = SELECTION_COLOR;
  context.lineWidth = 1.7;
  context.lineCap = "round";
  context.stroke(new Path2D("M15.2 10 A5.2 5.2 0 1 1 11 4.9"));
  context.fill(new Path2D("M10.6 2.2 L14.6 5.6 L10 7.6 Z"));
}

function drawDisc(context: Konva.Context, handle: Konva.Shape): void {
  const radius = ROTATER_ICON_SIZE / 2;
  context.beginPath();
  context.arc(radius, radius, radius, 0, 2 * Math.PI);
  context.fillShape(handle);
}

interface DegreeLabelProps extends Point {
  degrees: number;
}

function DegreeLabel({ degrees, x, y }: DegreeLabelProps) {
  return (
    <Label x={x} y={y} listening={false}>
      <Tag fill="#18181b" stroke={SELECTION_COLOR} strokeWidth={1} cornerRadius={4} />
      <Text
        text={`${degrees.toFixed(1)}°`}
        width={DEGREE_LABEL_WIDTH}
        align="center"
        wrap="none"
        padding={4}
        fontSize={12}
        fill="#f4f4f5"
      />
    </Label>
  );
}
