// A model's memory grows steeply with its input, so a picture goes through it in tiles of one size. Each
// tile is inferred with a margin of its surroundings, and only its middle is kept: that leaves no seam.

import { openRaster, type Raster, toRaster } from "@main/lib/raster";
import { forEachInSlices } from "@main/lib/time-slice";
import type { OnnxTensor } from "@main/services/onnx";
import { SUPERRES_TILE_OVERLAP as MARGIN, SUPERRES_TILE as TILE } from "@shared/constants";
import type { PixelSize } from "@shared/types";

const STEP = TILE - 2 * MARGIN;

/** The corner of a tile in the padded picture, which is also that of its middle in the picture itself. */
export interface Corner {
  x: number;
  y: number;
}

export function tileCorners({ width, height }: PixelSize): Corner[] {
  const corners: Corner[] = [];
  for (let y = 0; y < height; y += STEP) {
    for (let x = 0; x < width; x += STEP) corners.push({ x, y });
  }
  return corners;
}

/** Repeats the edge pixels until every tile is whole. */
export function padToGrid(colours: Raster): Promise<Raster> {
  const farMargin = (side: number) => Math.ceil(side / STEP) * STEP - side + MARGIN;
  const [right, bottom] = [farMargin(colours.width), farMargin(colours.height)];
  return toRaster(
    openRaster(colours).extend({ left: MARGIN, top: MARGIN, right, bottom, extendWith: "copy" }),
  );
}

/** The planes of red, green and blue, from 0 to 1. */
export function cutTile(padded: Raster, corner: Corner): OnnxTensor<Float32Array> {
  const planes = new Float32Array(3 * TILE * TILE);
  let to = 0;
  for (let channel = 0; channel < 3; channel++) {
    for (let y = 0; y < TILE; y++) {
      const rowStart = ((corner.y + y) * padded.width + corner.x) * 3 + channel;
      for (let x = 0; x < TILE; x++) planes[to++] = (padded.data[rowStart + x * 3] ?? 0) / 255;
    }
  }
  return { data: planes, dims: [1, 3, TILE, TILE] };
}

/** Writes the middle of a tile's result, as far as it lies in the picture, into the enlarged `canvas`. */
export async function pasteTile(
  canvas: Raster,
  result: OnnxTensor<Float32Array>,
  corner: Corner,
  scale: number,
): Promise<void> {
  const edge = TILE * scale;
  if (result.dims.join() !== [1, 3, edge, edge].join()) {
    throw new Error(
      `模型的输出尺寸（${result.dims.join("×")}）与 ${scale}× 不符：倍数按文件名判断，2× 模型请在文件名中加上 _2x，3× 模型加上 _3x`,
    );
  }
  // This view rounds and limits what is written through it.
  const bytes = new Uint8ClampedArray(canvas.data.buffer, canvas.data.byteOffset, canvas.data.length);
  const [left, top, margin] = [corner.x * scale, corner.y * scale, MARGIN * scale];
  const width = Math.min(STEP * scale, canvas.width - left);
  const height = Math.min(STEP * scale, canvas.height - top);
  await forEachInSlices(Array(height).keys(), (y) => {
    for (let channel = 0; channel < 3; channel++) {
      const from = (channel * edge + margin + y) * edge + margin;
      const to = ((top + y) * canvas.width + left) * 3 + channel;
      for (let x = 0; x < width; x++) bytes[to + x * 3] = (result.data[from + x] ?? 0) * 255;
    }
  });
}
