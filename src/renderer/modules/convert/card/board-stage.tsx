// A board's canvas. What it draws inside the deliver frame is what the export writes; where that is
// transparent the checkerboard shows, on which black ink and white ink can both be seen.

import { hasBleed } from "@shared/bleed";
import type { BoardItem, ClipTemplate, OutputFormat, PixelSize } from "@shared/types";
import type Konva from "konva";
import { useState } from "react";
import { Group, Layer, Rect, Stage } from "react-konva";
import { BleedPreview, type Painter } from "./bleed-preview";
import { type BoardLayout, offsetsAt, placementOf } from "./geometry";
import { type EditHandlers, EscapeKey, useGesture, usePress, useSelecting } from "./gestures";
import { Handles } from "./handles";
import { ClipShapePreview, DimMask, FrameLines, GuideLines } from "./overlays";
import { type Guides, snapImage } from "./snapping";
import { useOpenMargin } from "./use-open-margin";

const BOARD_CORNER_PX = 8;

interface BoardStageProps extends EditHandlers {
  item: BoardItem;
  layout: BoardLayout;
  format: OutputFormat;
  bitmap: ImageBitmap;
  template?: ClipTemplate;
  selected: boolean;
  editable: boolean;
  /** Whether the canvas extends beyond the board, so that handles can be taken there. */
  reachesOut: boolean;
}

export function BoardStage(props: BoardStageProps) {
  const { item, layout, bitmap, template, selected, editable, reachesOut } = props;
  const { side, deliver } = layout;
  const [image, setImage] = useState<Konva.Rect | null>(null);
  const [guides, showGuides] = useGuides();
  const { pad, isPressed, press } = usePress(reachesOut ? layout.pad : 0);
  const gesture = useGesture(image, props);
  const selecting = useSelecting(image, props);
  useOpenMargin(image, pad);
  const ground = groundColor(item, layout, props.format);
  const paint = (context: Painter) => paintImage(context, bitmap, item, layout);

  function drag({ target }: Konva.KonvaEventObject<DragEvent>): void {
    const snapped = snapImage(target.position(), item, layout);
    target.position(snapped.position);
    showGuides(snapped.guides);
  }

  function end(patch: Partial<BoardItem>): void {
    showGuides({});
    gesture.end(patch);
  }

  return (
    <>
      <div
        className="checkerboard absolute"
        style={{ left: deliver.x, top: deliver.y, width: deliver.width, height: deliver.height }}
      />
      <Stage
        width={side + 2 * pad}
        height={side + 2 * pad}
        style={{ position: "absolute", left: -pad, top: -pad }}
        onPointerDown={press}
        {...selecting}
      >
        <Layer x={pad} y={pad} listening={editable}>
          <Group clipFunc={(context) => context.roundRect(0, 0, side, side, BOARD_CORNER_PX)}>
            {ground && <Rect {...layout.crop} fill={ground} listening={false} />}
            <Rect
              ref={setImage}
              {...imageProps(item, layout)}
              sceneFunc={paint}
              draggable={editable}
              onDragMove={drag}
              onDragEnd={({ target }) => end(offsetsAt(target.position(), layout))}
            />
            <Group listening={false}>
              {image && hasBleed(layout.bleed) && <BleedPreview {...{ image, paint, layout, ground }} />}
              <DimMask layout={layout} />
              <ClipShapePreview shape={item.clipShape} template={template} layout={layout} />
              <FrameLines layout={layout} selected={selected} />
              <GuideLines guides={guides} side={side} />
            </Group>
          </Group>
          {image && selected && editable && (
            <Handles
              {...{ image, item, layout, pad }}
              transformer={gesture.transformer}
              onGuides={showGuides}
              onEnd={end}
            />
          )}
        </Layer>
      </Stage>
      {isPressed && <EscapeKey onPress={gesture.drop} />}
    </>
  );
}

/** Most moves of a gesture leave the guides as they are, and must not draw the component again. */
function useGuides() {
  const [guides, setGuides] = useState<Guides>({});
  const show = (next: Guides) => setGuides((now) => (now.v === next.v && now.h === next.h ? now : next));
  return [guides, show] as const;
}

/** A JPEG is opaque, and a bleed of flat colour lies under the whole file: white, unless the board has a colour. */
function groundColor(
  { bgColor }: BoardItem,
  { bleed }: BoardLayout,
  format: OutputFormat,
): string | undefined {
  const isOpaque = format === "jpg" || (bleed.mode === "color" && hasBleed(bleed));
  return bgColor || (isOpaque ? "#ffffff" : undefined);
}

function imageProps(item: BoardItem, layout: BoardLayout): Konva.RectConfig {
  const { width, height } = imageSize(item, layout);
  return {
    ...placementOf(item, layout),
    width,
    height,
    offsetX: width / 2,
    offsetY: height / 2,
    hitFunc(context, shape) {
      context.beginPath();
      context.rect(0, 0, width, height);
      context.fillShape(shape);
    },
  };
}

/** In the image's own frame: the context is scaled, turned and moved already. */
function paintImage(context: Painter, bitmap: ImageBitmap, item: BoardItem, layout: BoardLayout): void {
  const { width, height } = imageSize(item, layout);
  context.translate(width / 2, height / 2);
  context.scale(item.flipX ? -1 : 1, item.flipY ? -1 : 1);
  context.drawImage(bitmap, -width / 2, -height / 2, width, height);
}

function imageSize({ proxyWidth, proxyHeight }: BoardItem, { cropScale }: BoardLayout): PixelSize {
  return { width: proxyWidth * cropScale, height: proxyHeight * cropScale };
}
