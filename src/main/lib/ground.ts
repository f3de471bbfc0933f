// Most designs are ink on transparency, and no model or hash sees alpha. They are shown the design on a ground.

import { openRaster, type Raster, toRaster } from "./raster";
import { sharp } from "./sharp";
import { TimeSlice } from "./time-slice";

/** A grey, in the form that sharp takes as a `background`. */
export interface Ground {
  r: number;
  g: number;
  b: number;
}

export const WHITE_GROUND = grey(255);
export const BLACK_GROUND = grey(0);
/** Lightest first: the darker the ground, the less a model recognises the same design on white. */
const GREYS = [255, 224, 192, 160, 128, 96, 64, 32, 0];

/** About what a model sees. Every picture is scaled to it, up or down, so that its own size does not count. */
const SAMPLE_PIXELS = 256 * 256;
/** Ink that is nearer than this to the ground in every channel cannot be seen on it. */
const MIN_CONTRAST = 20;
/** For a model that traces outlines: with less, it takes white lettering on light grey for background. */
export const STRONG_CONTRAST = 96;
/** A light fringe or highlight that is narrower than this takes nothing from the shape of the ink behind it. */
const RIM_PX = 4;
/** The colour of a fainter pixel is mostly rounding noise once it has been scaled. */
const FAINT_BELOW_ALPHA = 32;
/** Smaller steps of alpha are noise. */
const MIN_ALPHA_STEP = 3;
/** A highlight that touches the contour is no reason to leave white; a short word is. */
const NEGLIGIBLE_CONTOUR_SHARE = 0.04;
const NEGLIGIBLE_CONTOUR_PX = 80;
const LIGHT_FROM_LUMA = 176;
const PALE_FROM_LEVEL = 200;
const NEGLIGIBLE_AREA_SHARE = 0.005;

/**
 * The ground that hides none of the picture's ink: white if that will do, black for a design all in light
 * ink, and otherwise the lightest grey that will. An opaque picture gets white, which changes nothing.
 * A path or a buffer is decoded for this, so whoever has the pixels, at any size, passes those.
 */
export async function chooseGround(
  picture: Raster | string | Buffer,
  minContrast = MIN_CONTRAST,
): Promise<Ground> {
  const sample = await takeSample(picture);
  if (!sample || isNearlyOpaque(sample)) return WHITE_GROUND;

  const grounds = await groundsThatHideNothing(sample, minContrast);
  const [lightest = 255] = grounds;
  const needsContrast = isAllInk(sample, lightest === 255 ? isPale : isLight);
  return grey(needsContrast && grounds.includes(0) ? 0 : lightest);
}

/** Whether nothing of a transparent picture is to be seen on white: white lettering leaves an empty sheet. */
export async function vanishesOnWhite(picture: string | Buffer): Promise<boolean> {
  return (await chooseGround(picture)).r === BLACK_GROUND.r;
}

/** An alpha channel alone says little: many opaque pictures have one. */
export async function isTransparent(picture: string | Buffer): Promise<boolean> {
  return (await sharp(picture).metadata()).hasAlpha && !(await sharp(picture).stats()).isOpaque;
}

/** The pixels on their ground, without alpha. Pixels that have none are given back as they are. */
export async function onGround(pixels: Raster, minContrast = MIN_CONTRAST): Promise<Raster> {
  if (!hasAlphaChannel(pixels)) return pixels;
  return toRaster(openRaster(pixels).flatten({ background: await chooseGround(pixels, minContrast) }));
}

function grey(level: number): Ground {
  return { r: level, g: level, b: level };
}

function hasAlphaChannel({ channels }: Raster): boolean {
  return channels === 2 || channels === 4;
}

/** Red, green, blue and alpha; null for a picture without alpha. */
async function takeSample(picture: Raster | string | Buffer): Promise<Raster | null> {
  const isEncoded = typeof picture === "string" || picture instanceof Uint8Array;
  const { width, height, hasAlpha } = isEncoded
    ? await sharp(picture).metadata()
    : { ...picture, hasAlpha: hasAlphaChannel(picture) };
  if (!hasAlpha) return null;

  const scaled = (side: number) => Math.ceil(side * Math.sqrt(SAMPLE_PIXELS / (width * height)));
  const whole = isEncoded ? sharp(picture) : openRaster(picture);
  // The sharper kernels ring, and would draw a light rim around dark ink.
  const sample = whole.resize(scaled(width), scaled(height), { fit: "fill", kernel: "linear" });
  return toRaster(sample.toColourspace("srgb"));
}

function isNearlyOpaque({ data, width, height }: Raster): boolean {
  let transparency = 0;
  for (let at = 3; at < data.length; at += 4) transparency += 1 - (data[at] ?? 0) / 255;
  return transparency <= width * height * NEGLIGIBLE_AREA_SHARE;
}

/** Where every one hides something, those that hide least. */
async function groundsThatHideNothing(sample: Raster, minContrast: number): Promise<number[]> {
  const { length, hiddenOn } = await measureContour(sample, minContrast);
  const bearable = Math.min(...hiddenOn) + Math.min(length * NEGLIGIBLE_CONTOUR_SHARE, NEGLIGIBLE_CONTOUR_PX);
  return GREYS.filter((_, index) => (hiddenOn[index] ?? 0) <= bearable);
}

/**
 * The contour is where ink meets transparency, and only there can a ground hide anything: white inside an
 * outline keeps its shape on white. Lengths are in pixels; `hiddenOn` has one for each of `GREYS`.
 */
async function measureContour(
  { data, width, height }: Raster,
  minContrast: number,
): Promise<{ length: number; hiddenOn: number[] }> {
  const alphaAt = (pixel: number) => data[4 * pixel + 3] ?? 0;
  const hiddenOn = GREYS.map(() => 0);
  let length = 0;

  function measureAt(pixel: number): void {
    const across = alphaAt(pixel + 1) - alphaAt(pixel);
    const down = alphaAt(pixel + width) - alphaAt(pixel);
    const rise = Math.abs(across) >= Math.abs(down) ? across : down;
    if (Math.abs(rise) < MIN_ALPHA_STEP) return;
    const stride = rise === across ? 1 : width;
    const [darkest, lightest] = rise > 0 ? rimAt(data, pixel, stride) : rimAt(data, pixel + stride, -stride);
    const step = Math.abs(rise) / 255;
    length += step;
    for (let index = 0; index < GREYS.length; index++) {
      const level = GREYS[index] ?? 0;
      const contrast = Math.max(level - darkest, lightest - level);
      if (contrast < minContrast) hiddenOn[index] = (hiddenOn[index] ?? 0) + step;
    }
  }

  // Leaving out the border keeps the rim inside the picture, and ignores the soft last row of an export.
  const slice = new TimeSlice();
  for (let y = RIM_PX; y < height - RIM_PX; y++) {
    for (let x = RIM_PX; x < width - RIM_PX; x++) measureAt(y * width + x);
    await slice.yieldIfSpent();
  }
  return { length, hiddenOn };
}

/** The lowest and the highest value of any channel, from a pixel outside the contour inwards. */
function rimAt(data: Uint8Array, outer: number, stride: number): [darkest: number, lightest: number] {
  let [darkest, lightest] = [255, 0];
  for (let depth = 0; depth <= RIM_PX; depth++) {
    const at = 4 * (outer + depth * stride);
    const isFaint = (data[at + 3] ?? 0) < FAINT_BELOW_ALPHA;
    // A fine outline may lie wholly in the outer pixel. The next one is the ink itself, however faint.
    if (isFaint && depth === 0) continue;
    if (isFaint && depth > 1) break;
    darkest = Math.min(darkest, data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0);
    lightest = Math.max(lightest, data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0);
  }
  return [darkest, lightest];
}

function isAllInk({ data }: Raster, isSuch: (red: number, green: number, blue: number) => boolean): boolean {
  let [ink, other] = [0, 0];
  for (let at = 0; at < data.length; at += 4) {
    const alpha = data[at + 3] ?? 0;
    ink += alpha;
    if (!isSuch(data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0)) other += alpha;
  }
  return other < ink * NEGLIGIBLE_AREA_SHARE;
}

/** Hardly to be seen on white. */
function isPale(red: number, green: number, blue: number): boolean {
  return Math.min(red, green, blue) >= PALE_FROM_LEVEL;
}

function isLight(red: number, green: number, blue: number): boolean {
  return 0.3 * red + 0.59 * green + 0.11 * blue >= LIGHT_FROM_LUMA;
}
