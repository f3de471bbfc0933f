import { type BleedRect, type BleedTile, buildBleedTiles } from "@shared/bleed";
import { hairlinePx } from "@shared/board-edges";
import type Konva from "konva";
import { useState } from "react";
import { Shape } from "react-konva";
import { clamp } from "../boards/operations";
import type { BoardLayout } from "./geometry";

/** What the scene's context and a plain one have in common. */
export interface Painter {
  translate(x: number, y: number): void;
  scale(x: number, y: number): void;
  drawImage(image: ImageBitmap, x: number, y: number, width: number, height: number): void;
}

interface BleedPreviewProps {
  /** Asked for its place at every drawing, so that the band follows a gesture. */
  image: Konva.Node;
  paint: (context: Painter) => void;
  layout: BoardLayout;
  ground?: string;
}

/** The band around the crop frame, built from the same tiles as the export's. */
export function BleedPreview(props: BleedPreviewProps) {
  const { layout, ground } = props;
  const [cutCanvas] = useState(() => document.createElement("canvas"));

  function draw(context: Konva.Context): void {
    const { crop, deliver, target, bleed } = layout;
    // The image runs on under the band, but the export has cut that part away.
    const band = new Path2D();
    for (const { x, y, width, height } of [deliver, crop].map(onScreenPixels)) band.rect(x, y, width, height);
    context.clip(band, "evenodd");
    context.clearRect(0, 0, layout.side, layout.side);

    if (bleed.mode === "color") {
      context.fillStyle = ground ?? "";
      context.fillRect(0, 0, layout.side, layout.side);
      return;
    }
    paintFinishedArea(cutCanvas, props);
    // A stretched edge pixel stays a flat copy.
    context.imageSmoothingEnabled = bleed.mode === "mirror";
    for (const tile of buildBleedTiles(target, bleed)) copyTile(context, cutCanvas, tile, layout);
  }

  return <Shape sceneFunc={draw} />;
}

/** At the size that it has on the screen, so that a print of 10,000 pixels costs no more than a small one. */
function paintFinishedArea(canvas: HTMLCanvasElement, { image, paint, layout, ground }: BleedPreviewProps) {
  const { crop } = layout;
  const density = clamp(window.devicePixelRatio, 1, 2);
  canvas.width = Math.max(1, Math.round(crop.width * density));
  canvas.height = Math.max(1, Math.round(crop.height * density));
  const context = canvas.getContext("2d");
  if (!context) return;

  context.fillStyle = ground ?? "transparent";
  context.fillRect(0, 0, canvas.width, canvas.height);
  if (layout.bleed.mode === "extend") keepOpenEdgesBare(context, image, layout);
  context.scale(canvas.width / crop.width, canvas.height / crop.height);
  context.translate(-crop.x, -crop.y);
  const { a, b, c, d, e, f } = new DOMMatrix(image.getTransform().getMatrix());
  context.transform(a, b, c, d, e, f);
  paint(context);
}

/** One row here stands for many of the file's, whose bleed repeats only the outermost of them. */
function keepOpenEdgesBare(context: CanvasRenderingContext2D, image: Konva.Node, layout: BoardLayout): void {
  const { crop, cropScale, target } = layout;
  const box = image.getClientRect({ relativeTo: image.getParent() ?? undefined });
  // The export rounds a gap to whole pixels.
  const inset = (gap: number) => (gap / cropScale < hairlinePx(target) + 0.5 ? 0 : 1);
  const [left, top] = [inset(box.x - crop.x), inset(box.y - crop.y)];
  const right = inset(crop.x + crop.width - box.x - box.width);
  const bottom = inset(crop.y + crop.height - box.y - box.height);
  context.rect(left, top, context.canvas.width - left - right, context.canvas.height - top - bottom);
  context.clip();
}

function copyTile(context: Konva.Context, from: HTMLCanvasElement, tile: BleedTile, layout: BoardLayout) {
  const { target, deliver, cropScale } = layout;
  const source = scaled(tile.source, from.width / target.width, from.height / target.height);
  const placed = scaled(tile.dest, cropScale, cropScale);
  const { x, y, width, height } = onScreenPixels({
    ...placed,
    x: deliver.x + placed.x,
    y: deliver.y + placed.y,
  });

  context.save();
  context.translate(tile.flipX ? x + width : x, tile.flipY ? y + height : y);
  context.scale(tile.flipX ? -width : width, tile.flipY ? -height : height);
  context.drawImage(from, source.x, source.y, source.width, source.height, 0, 0, 1, 1);
  context.restore();
}

function scaled({ x, y, width, height }: BleedRect, inX: number, inY: number): BleedRect {
  return { x: x * inX, y: y * inY, width: width * inX, height: height * inY };
}

/** Tiles that meet inside a pixel would show a seam. */
function onScreenPixels({ x, y, width, height }: BleedRect): BleedRect {
  const round = (length: number) => Math.round(length * window.devicePixelRatio) / window.devicePixelRatio;
  return {
    x: round(x),
    y: round(y),
    width: round(x + width) - round(x),
    height: round(y + height) - round(y),
  };
}
