import { chooseGround } from "@main/lib/ground";
import { openRaster, type Raster, toRaster } from "@main/lib/raster";
import { makeWorkingCopy, type WorkingCopy } from "@main/lib/working-copy";
import { type BBox, centreOnSquare, findContent, flattened } from "../normalize-content";

/**
 * Part of the model's identity. Count it up when pictures get another input than before: the vectors in the
 * library are then made anew, once.
 */
export const INPUT_REVISION = 2;

/** The published values with which CLIP was trained, for red, green and blue. */
const CLIP_MEAN = [0.48145466, 0.4578275, 0.40821073] as const;
const CLIP_STD = [0.26862954, 0.26130258, 0.27577711] as const;

/** The model's input for the picture's content, or else its centred square: red plane, green, then blue. */
export async function preprocessImage(picture: WorkingCopy, side: number): Promise<Float32Array> {
  const ground = await chooseGround(picture);
  const box = await findContent(picture, ground);
  const copy = await withEnoughDetail(picture, box, side);
  const content = box ? await toRaster(centreOnSquare(openRaster(copy), scaledTo(copy, box), ground)) : copy;
  return toPlanes(
    await toRaster(flattened(openRaster(content), ground).resize(side, side, { fit: "cover" })),
  );
}

/** Of a small motif or a long banner the copy has kept too few pixels; those go back to the file. */
async function withEnoughDetail(copy: WorkingCopy, box: BBox | null, side: number): Promise<WorkingCopy> {
  const { width, height } = copy.header;
  const shownSide = box ? Math.max(box.width, box.height) : Math.min(width, height);
  const isWhole = copy.width === width && copy.height === height;
  if (isWhole || (shownSide * copy.width) / width >= 2 * side) return copy;
  return makeWorkingCopy(copy.source, Math.ceil((Math.max(width, height) * 3 * side) / shownSide));
}

function scaledTo({ width, height, header }: WorkingCopy, box: BBox): BBox {
  const [left, boxWidth] = scaleSpan(box.left, box.width, width / header.width);
  const [top, boxHeight] = scaleSpan(box.top, box.height, height / header.height);
  return { left, top, width: boxWidth, height: boxHeight };
}

function scaleSpan(start: number, length: number, scale: number): [start: number, length: number] {
  const end = Math.max(1, Math.round((start + length) * scale));
  const scaledStart = Math.min(Math.round(start * scale), end - 1);
  return [scaledStart, end - scaledStart];
}

function toPlanes({ data, width, height, channels }: Raster): Float32Array {
  const area = width * height;
  const planes = new Float32Array(3 * area);
  for (const channel of [0, 1, 2] as const) {
    const mean = CLIP_MEAN[channel];
    const deviation = CLIP_STD[channel];
    for (let index = 0; index < area; index++) {
      planes[channel * area + index] = ((data[index * channels + channel] ?? 0) / 255 - mean) / deviation;
    }
  }
  return planes;
}
