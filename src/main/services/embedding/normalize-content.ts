/**
 * The vector of a design on a large flat background mostly describes the background, so the same design
 * on two colours would not count as a duplicate. Cut out and centred on white, both look the same.
 * A transparent design whose ink white would hide gets another ground instead.
 */
import { isDeepStrictEqual } from "node:util";
import { chooseGround, type Ground, WHITE_GROUND } from "@main/lib/ground";
import { readPictureFile } from "@main/lib/picture-file";
import { openRaster, type Raster, toRaster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import type { WorkingCopy } from "@main/lib/working-copy";
import type { Sharp } from "sharp";

/** The largest difference in any channel between corners that still counts as one colour. */
const BG_TOLERANCE = 14;
/** A pixel that is further than this from the background in any channel is content. */
const CONTENT_TOLERANCE = 30;
/** How far a sample of the working copy is, as a rule, from a sample of the file. */
const COPY_ERROR = 8;
/** Corners that are this far apart in the working copy are not of one colour in any sample of it. */
const PLAIN_DIFFERENCE = 96;
const SAMPLE_SIZE = 128;
const MIN_CONTENT_RATIO = 0.03;
const MAX_CONTENT_RATIO = 0.97;
const CORNER_SIZE = 8;
const MARGIN_PX = 2;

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
 * The picture as a file for a cloud service, at its full size: a new PNG, or the source's own bytes when it
 * is opaque and its content cannot be told from its background.
 */
export async function normalizeImageContent(picture: WorkingCopy): Promise<Buffer> {
  const { source } = picture;
  const ground = await chooseGround(picture);
  const box = await findContent(picture, ground);
  if (box) return centreOnSquare(sharp(source), box, ground).png().toBuffer();

  // What a service puts under transparency is unknown, and may be the very colour of the ink.
  if (!isOpaque(picture)) return flattened(sharp(source), ground).png().toBuffer();
  return typeof source === "string" ? readPictureFile(source) : source;
}

/** In pixels of the source. Null unless there is a flat background, and content worth cutting out of it. */
export async function findContent(picture: WorkingCopy, ground: Ground): Promise<BBox | null> {
  const isOnWhite = isDeepStrictEqual(ground, WHITE_GROUND);
  const box = await (isOnWhite ? findContentOnWhite(picture) : findInk(picture));
  if (!box) return null;

  const ratio = (box.width * box.height) / (picture.header.width * picture.header.height);
  return ratio < MIN_CONTENT_RATIO || ratio > MAX_CONTENT_RATIO ? null : box;
}

export function centreOnSquare(image: Sharp, box: BBox, ground: Ground): Sharp {
  const side = Math.max(box.width, box.height);
  const left = Math.round((side - box.width) / 2);
  const top = Math.round((side - box.height) / 2);
  return flattened(image, ground)
    .extract(box)
    .extend({
      left,
      top,
      right: side - box.width - left,
      bottom: side - box.height - top,
      background: ground,
    });
}

export function flattened(image: Sharp, background: Ground): Sharp {
  return image.flatten({ background }).toColourspace("srgb");
}

function isOpaque({ data, channels }: Raster): boolean {
  for (let at = 3; channels === 4 && at < data.length; at += 4) if (data[at] !== 255) return false;
  return true;
}

/** By its colours, so that the design is cut out just as its JPG would be. */
async function findContentOnWhite(picture: WorkingCopy): Promise<BBox | null> {
  // Most photos and all-over patterns end here, and are spared the sample.
  const cornerPx = Math.round((CORNER_SIZE * Math.max(picture.width, picture.height)) / SAMPLE_SIZE);
  if (cornerPx >= CORNER_SIZE && !detectFlatBackground(picture, cornerPx, PLAIN_DIFFERENCE)) return null;

  const boxIn = (sample: Raster, tolerance: number) => {
    const background = detectFlatBackground(sample, CORNER_SIZE, BG_TOLERANCE);
    if (!background) return null;
    const isContent = (at: number) =>
      background.some((value, channel) => Math.abs(value - (sample.data[at + channel] ?? 0)) > tolerance);
    return findContentBBox(sample, isContent, picture.header);
  };
  const sample = await takeSample(flattened(openRaster(picture), WHITE_GROUND));
  const box = boxIn(sample, CONTENT_TOLERANCE - COPY_ERROR);
  if (isDeepStrictEqual(box, boxIn(sample, CONTENT_TOLERANCE + COPY_ERROR))) return box;
  // One pixel of the sample more or less moves the whole cut-out, so the file itself decides a close call.
  return boxIn(await takeSample(flattened(sharp(picture.source), WHITE_GROUND)), CONTENT_TOLERANCE);
}

/** By its alpha: white ink on a light grey is too near its ground to count as content, and would be cut off. */
async function findInk(picture: WorkingCopy): Promise<BBox | null> {
  const sample = await takeSample(openRaster(picture));
  return findContentBBox(sample, (at) => (sample.data[at + 3] ?? 0) > CONTENT_TOLERANCE, picture.header);
}

function takeSample(image: Sharp): Promise<Raster> {
  return toRaster(image.resize(SAMPLE_SIZE, SAMPLE_SIZE, { fit: "inside" }));
}

function detectFlatBackground(pixels: Raster, cornerPx: number, tolerance: number): Rgb | null {
  const [width, height] = [Math.min(cornerPx, pixels.width), Math.min(cornerPx, pixels.height)];
  const cornerAt = (left: number, top: number) => averageOnWhite(pixels, { left, top, width, height });
  const [right, bottom] = [pixels.width - width, pixels.height - height];
  const topLeft = cornerAt(0, 0);
  const others = [cornerAt(right, 0), cornerAt(0, bottom), cornerAt(right, bottom)];
  return others.some((corner) => differs(corner, topLeft, tolerance)) ? null : topLeft.map(Math.round);
}

function averageOnWhite({ data, width, channels }: Raster, box: BBox): Rgb {
  return [0, 1, 2].map((channel) => {
    let sum = 0;
    for (let y = box.top; y < box.top + box.height; y++) {
      for (let x = box.left; x < box.left + box.width; x++) {
        const at = (y * width + x) * channels;
        const opacity = channels === 4 ? (data[at + 3] ?? 0) / 255 : 1;
        sum += 255 + ((data[at + channel] ?? 0) - 255) * opacity;
      }
    }
    return sum / (box.width * box.height);
  });
}

function differs(a: Rgb, b: Rgb, tolerance: number): boolean {
  return a.some((value, channel) => Math.abs(value - (b[channel] ?? 0)) > tolerance);
}

/** `isContent` is given the place of a pixel's first byte. The box is in pixels of the full image. */
function findContentBBox(sample: Raster, isContent: (at: number) => boolean, full: Size): BBox | null {
  let [minX, minY, maxX, maxY] = [sample.width, sample.height, -1, -1];
  for (let y = 0; y < sample.height; y++) {
    for (let x = 0; x < sample.width; x++) {
      if (!isContent((y * sample.width + x) * sample.channels)) continue;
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
