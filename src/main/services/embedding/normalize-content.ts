/**
 * The vector of a design on a large flat background mostly describes the background, so the same design
 * on two colours would not count as a duplicate. Cut out and centred on white, both look the same.
 */
import { sharp } from "@main/lib/sharp";

/** The largest difference in any channel between corners that still counts as one colour. */
const BG_TOLERANCE = 14;
/** A pixel that is further than this from the background in any channel is content. */
const CONTENT_TOLERANCE = 30;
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

interface BBox extends Size {
  left: number;
  top: number;
}

/** A small copy of the image, three bytes for each pixel. */
interface Sample extends Size {
  pixels: Buffer;
}

/** Answers a new PNG, or the input itself when its content cannot be told from its background. */
export async function normalizeImageContent(bytes: Buffer): Promise<Buffer> {
  try {
    const size = await sharp(bytes).metadata();
    const sample = await takeSample(bytes);
    const background = detectFlatBackground(sample);
    const box = background && findContentBBox(sample, background, size);
    if (!box) return bytes;

    const ratio = (box.width * box.height) / (size.width * size.height);
    if (ratio < MIN_CONTENT_RATIO || ratio > MAX_CONTENT_RATIO) return bytes;
    return await centreOnWhiteSquare(bytes, box);
  } catch {
    // The provider reports what it makes of bytes that are no image.
    return bytes;
  }
}

async function takeSample(bytes: Buffer): Promise<Sample> {
  const { data, info } = await onWhite(bytes)
    .resize(SAMPLE_SIZE, SAMPLE_SIZE, { fit: "inside" })
    .raw()
    .toBuffer({ resolveWithObject: true });
  return { pixels: data, width: info.width, height: info.height };
}

function onWhite(bytes: Buffer) {
  return sharp(bytes).flatten({ background: WHITE }).toColourspace("srgb");
}

function detectFlatBackground(sample: Sample): Rgb | null {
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

function averageCorner(sample: Sample, left: number, top: number): Rgb {
  const colours: Rgb[] = [];
  for (let y = top; y < Math.min(top + CORNER_SIZE, sample.height); y++) {
    for (let x = left; x < Math.min(left + CORNER_SIZE, sample.width); x++)
      colours.push(colourAt(sample, x, y));
  }
  return [0, 1, 2].map(
    (channel) => colours.reduce((sum, colour) => sum + (colour[channel] ?? 0), 0) / colours.length,
  );
}

function colourAt({ pixels, width }: Sample, x: number, y: number): Rgb {
  const start = (y * width + x) * 3;
  return [pixels[start] ?? 0, pixels[start + 1] ?? 0, pixels[start + 2] ?? 0];
}

function differs(a: Rgb, b: Rgb, tolerance: number): boolean {
  return a.some((value, channel) => Math.abs(value - (b[channel] ?? 0)) > tolerance);
}

/** The box is in pixels of the full image. */
function findContentBBox(sample: Sample, background: Rgb, full: Size): BBox | null {
  let [minX, minY, maxX, maxY] = [sample.width, sample.height, -1, -1];
  for (let y = 0; y < sample.height; y++) {
    for (let x = 0; x < sample.width; x++) {
      if (!differs(colourAt(sample, x, y), background, CONTENT_TOLERANCE)) continue;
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

function centreOnWhiteSquare(bytes: Buffer, box: BBox): Promise<Buffer> {
  const side = Math.max(box.width, box.height);
  const left = Math.round((side - box.width) / 2);
  const top = Math.round((side - box.height) / 2);
  return onWhite(bytes)
    .extract(box)
    .extend({ left, top, right: side - box.width - left, bottom: side - box.height - top, background: WHITE })
    .png()
    .toBuffer();
}
