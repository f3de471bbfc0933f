import { openRaster, type Raster, toRaster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import { hasBleed } from "@shared/bleed";
import { shapeCuts } from "@shared/clip-shape";
import type { BleedSpec, BoardItem, PixelSize } from "@shared/types";
import type { Sharp } from "sharp";
import { applyBleed } from "./bleed";
import { type Encoding, encodePicture, WHITE } from "./encoding";
import { type Layout, layOut } from "./layout";
import { cutOut, maskOf } from "./mask";

const TRANSPARENT = "#00000000";

/** The bytes of a board's file, made from its full-size source. */
export async function renderBoard(
  board: BoardItem,
  target: PixelSize,
  bleed: BleedSpec,
  encoding: Encoding,
): Promise<Buffer> {
  const { clipShape } = board;
  const mask = shapeCuts(clipShape, target) ? await maskOf(clipShape, target) : null;
  const background = encoding.background ?? (encoding.format === "jpg" ? WHITE : TRANSPARENT);

  // sharp orders the steps of a pipeline itself, so some steps need a new one. After a cut that is followed
  // by margins it reports the size of the cut, not that of the pixels it returns.
  const finish = async (picture: Sharp): Promise<Raster> => ({ ...(await toRaster(picture)), ...target });

  let picture = await placeOnCanvas(board, target, background);
  if (mask) picture = openRaster(await finish(cutOut(picture, mask)));
  if (hasBleed(bleed)) picture = applyBleed(await finish(picture), bleed, encoding.background ?? WHITE);
  return encodePicture(picture, board.srcPath, encoding);
}

/** A board's colour as far as it can be read, else white; undefined for a board that has none. */
export function colorOf({ bgColor }: BoardItem): string | undefined {
  if (!bgColor) return undefined;
  return typeof bgColor === "string" && /^#([0-9a-f]{3}){1,2}$/i.test(bgColor) ? bgColor : WHITE;
}

async function placeOnCanvas(board: BoardItem, canvas: PixelSize, background: string): Promise<Sharp> {
  const layout = layOut(board, canvas);
  if (!layout) return sharp({ create: { ...canvas, channels: 4, background }, limitInputPixels: false });

  const picture = await closeHairlines(await visibleImage(board, layout, background), layout);
  return picture
    .flatten(background !== TRANSPARENT && { background })
    .extend({ ...layout.margins, background });
}

/** Scaling the image up to the edges would blur every line of it. */
async function closeHairlines(picture: Sharp, { visible, hairlines }: Layout): Promise<Sharp> {
  const { left, top, right, bottom } = hairlines;
  if (left + top + right + bottom === 0) return picture;
  const closed = await toRaster(picture.extend({ ...hairlines, extendWith: "copy" }));
  return openRaster({
    ...closed,
    width: visible.width + left + right,
    height: visible.height + top + bottom,
  });
}

/** libvips computes only the pixels that are asked for, so the zoom costs neither time nor memory. */
async function visibleImage(board: BoardItem, layout: Layout, background: string): Promise<Sharp> {
  const { scaled, part, angleDeg, visible } = layout;
  const source = sharp(board.srcPath)
    .autoOrient()
    .resize(scaled.width, scaled.height, { fit: "fill", fastShrinkOnLoad: false });

  // Most boards stream straight into their file. A grey source would make the background grey too.
  const isUpright = angleDeg === 0 && !board.flipX && !board.flipY;
  if (isUpright && (await source.metadata()).space === "srgb") {
    return source.extract({ ...visible, left: part.left + visible.left, top: part.top + visible.top });
  }

  return (
    openRaster(await toRaster(source.extract(part)))
      // Changes nothing, but without it sharp would hold the whole turned picture in memory.
      .resize(part.width, part.height, { fit: "fill" })
      .flop(Boolean(board.flipX))
      .flip(Boolean(board.flipY))
      .rotate(angleDeg, { background })
      .extract(visible)
  );
}
