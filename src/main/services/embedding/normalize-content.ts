/**
 * The vector of a design on a large flat background mostly describes the background, so the same design
 * on two colours would not count as a duplicate. Cut out and centred on white, both look the same.
 */
import { isDeepStrictEqual } from "node:util";
import { readPictureFile } from "@main/lib/picture-file";
import { openRaster, type Raster, toRaster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import type { WorkingCopy } from "@main/lib/working-copy";
import type { Sharp } from "sharp";
import { contrastingGround, hasOneInk } from "./ink";

/** The largest difference in any channel between corners that still counts as one colour. */
const BG_TOLERANCE = 14;
/** A pixel that is further than this from the background in any channel is content. */
const CONTENT_TOLERANCE = 30;
/** How far a sample of the working copy is, as a rule, from a sample of the file. */
const COPY_ERROR = 8;
const SAMPLE_SIZE = 128;
const MIN_CONTENT_RATIO = 0.03;
const MAX_CONTENT_RATIO = 0.97;
const CORNER_SIZE = 8;
const MARGIN_PX = 2;
const WHITE = "#ffffff";

type Rgb = readonly number[];

interface Size {
  width: number;
  height: number;
}

export interface BBox extends Size {
  left: number;
  top: number;
}

/**
 * The picture as a file for a cloud service, at its full size: a new PNG, or the source's own bytes when
 * its content cannot be told from its background.
 */
export async function normalizeImageContent(picture: WorkingCopy): Promise<Buffer> {
  const { source } = picture;
  const box = await findContent(picture);
  if (box) return centreOnWhiteSquare(sharp(source), box).png().toBuffer();

  // What a service puts under transparency is unknown, and may be the very colour of the ink.
  const sample = await takeSample(openRaster(picture));
  if (hasOneInk(sample)) return flattened(sharp(source), contrastingGround(sample)).png().toBuffer();
  return typeof source === "string" ? readPictureFile(source) : source;
}

/** In pixels of the source. Null unless there is a flat background, and content worth cutting out of it. */
export async function findContent(picture: WorkingCopy): Promise<BBox | null> {
  const size = picture.header;
  const boxIn = (sample: Raster, tolerance: number) => {
    const background = detectFlatBackground(sample);
    return background && findContentBBox(sample, background, tolerance, size);
  };
  const sample = await takeSample(flattened(openRaster(picture), WHITE));
  let box = boxIn(sample, CONTENT_TOLERANCE - COPY_ERROR);
  // One pixel of the sample more or less moves the whole cut-out, so the file itself decides a close call.
  if (!isDeepStrictEqual(box, boxIn(sample, CONTENT_TOLERANCE + COPY_ERROR))) {
    box = boxIn(await takeSample(flattened(sharp(picture.source), WHITE)), CONTENT_TOLERANCE);
  }
  if (!box) return null;

  const ratio = (box.width * box.height) / (size.width * size.height);
  return ratio < MIN_CONTENT_RATIO || ratio > MAX_CONTENT_RATIO ? null : box;
}

export function centreOnWhiteSquare(image: Sharp, box: BBox): Sharp {
  const side = Math.max(box.width, box.height);
  const left = Math.round((side - box.width) / 2);
  const top = Math.round((side - box.height) / 2);
  return flattened(image, WHITE)
    .extract(box)
    .extend({
      left,
      top,
      right: side - box.width - left,
      bottom: side - box.height - top,
      background: WHITE,
    });
}

function takeSample(image: Sharp): Promise<Raster> {
  return toRaster(image.resize(SAMPLE_SIZE, SAMPLE_SIZE, { fit: "inside" }));
}

function flattened(image: Sharp, background: string): Sharp {
  return image.flatten({ background }).toColourspace("srgb");
}

function detectFlatBackground(sample: Raster): Rgb | null {
  const right = Math.max(0, sample.width - CORNER_SIZE);
  const bottom = Math.max(0, sample.height - CORNER_SIZE);
  const topLeft = averageCorner(sample, 0, 0);
  const others = [
    averageCorner(sample, right, 0),
    averageCorner(sample, 0, bottom),
    averageCorner(sample, right, bottom),
  ];
  return others.some((corner) => differs(corner, topLeft, BG_TOLERANCE)) ? null : topLeft.map(Math.round);
}

function averageCorner(sample: Raster, left: number, top: number): Rgb {
  const colours: Rgb[] = [];
  for (let y = top; y < Math.min(top + CORNER_SIZE, sample.height); y++) {
    for (let x = left; x < Math.min(left + CORNER_SIZE, sample.width); x++)
      colours.push(colourAt(sample, x, y));
  }
  return [0, 1, 2].map(
    (channel) => colours.reduce((sum, colour) => sum + (colour[channel] ?? 0), 0) / colours.length,
  );
}

function colourAt({ data, width }: Raster, x: number, y: number): Rgb {
  const start = (y * width + x) * 3;
  return [data[start] ?? 0, data[start + 1] ?? 0, data[start + 2] ?? 0];
}

function differs(a: Rgb, b: Rgb, tolerance: number): boolean {
  return a.some((value, channel) => Math.abs(value - (b[channel] ?? 0)) > tolerance);
}

/** The box is in pixels of the full image. */
function findContentBBox(sample: Raster, background: Rgb, tolerance: number, full: Size): BBox | null {
  let [minX, minY, maxX, maxY] = [sample.width, sample.height, -1, -1];
  for (let y = 0; y < sample.height; y++) {
    for (let x = 0; x < sample.width; x++) {
      if (!differs(colourAt(sample, x, y), background, tolerance)) continue;
      minX = Math.min(minX, x);
      maxX = Math.max(maxX, x);
      minY = Math.min(minY, y);
      maxY = y;
    }
  }
  if (maxX < 0) return null;

  const scaleX = full.width / sample.width;
  const scaleY = full.height / sample.height;
  const left = Math.max(0, Math.floor(minX * scaleX) - MARGIN_PX);
  const top = Math.max(0, Math.floor(minY * scaleY) - MARGIN_PX);
  const right = Math.min(full.width, Math.ceil((maxX + 1) * scaleX) + MARGIN_PX);
  const bottom = Math.min(full.height, Math.ceil((maxY + 1) * scaleY) + MARGIN_PX);
  return { left, top, width: right - left, height: bottom - top };
}
