// Most designs are ink on transparency, and no model or hash sees alpha. They are shown the design on a ground.

import { openRaster, type Raster, toRaster } from "./raster";
import { sharp } from "./sharp";

/** A grey, in the form that sharp takes as a `background`. */
export interface Ground {
  r: number;
  g: number;
  b: number;
}

export const WHITE_GROUND = grey(255);
const BLACK_GROUND = grey(0);
/** Lightest first: the darker the ground, the less a model recognises the same design on white. */
const GREYS = [255, 224, 192, 160, 128, 96, 64, 32, 0];

/** About what a model sees. Every picture is scaled to it, up or down, so that its own size does not count. */
const SAMPLE_PX = 256;
/** Ink that is nearer than this to the ground in every channel cannot be seen on it. */
const MIN_CONTRAST = 24;
/** A highlight that touches the contour is no reason to leave white; a short word is. */
const NEGLIGIBLE_CONTOUR_SHARE = 0.04;
const NEGLIGIBLE_CONTOUR_PX = 80;
const LIGHT_FROM_LUMA = 176;
const PALE_FROM_LEVEL = 200;
const NEGLIGIBLE_INK_SHARE = 0.005;

/**
 * The ground that hides none of the picture's ink: white if that will do, black for a design all in light
 * ink, and otherwise the lightest grey that will. An opaque picture gets white, which changes nothing.
 * A path or a buffer is decoded for this, so whoever has the pixels, at any size, passes those.
 */
export async function chooseGround(picture: Raster | string | Buffer): Promise<Ground> {
  const sample = await takeSample(picture);
  if (!sample) return WHITE_GROUND;

  const { length, hiddenOn } = measureContour(sample);
  if (length === 0) return WHITE_GROUND;
  if (isAllInk(sample, isPale)) return BLACK_GROUND;

  const bearable = Math.min(...hiddenOn) + Math.min(length * NEGLIGIBLE_CONTOUR_SHARE, NEGLIGIBLE_CONTOUR_PX);
  const level = GREYS[hiddenOn.findIndex((hidden) => hidden <= bearable)] ?? 255;
  return level < 255 && isAllInk(sample, isLight) ? BLACK_GROUND : grey(level);
}

/** The pixels on their ground, without alpha. Pixels that have none are given back as they are. */
export async function onGround(pixels: Raster): Promise<Raster> {
  if (!hasAlpha(pixels)) return pixels;
  return toRaster(openRaster(pixels).flatten({ background: await chooseGround(pixels) }));
}

function grey(level: number): Ground {
  return { r: level, g: level, b: level };
}

function hasAlpha({ channels }: Raster): boolean {
  return channels === 2 || channels === 4;
}

/** Red, green, blue and alpha; null for a picture without alpha. */
async function takeSample(picture: Raster | string | Buffer): Promise<Raster | null> {
  const isEncoded = typeof picture === "string" || picture instanceof Uint8Array;
  if (isEncoded ? !(await sharp(picture).metadata()).hasAlpha : !hasAlpha(picture)) return null;
  const whole = isEncoded ? sharp(picture) : openRaster(picture);
  // The sharper kernels ring, and would draw a light rim around dark ink.
  return toRaster(
    whole.resize(SAMPLE_PX, SAMPLE_PX, { fit: "inside", kernel: "linear" }).toColourspace("srgb"),
  );
}

/**
 * The contour is where ink meets transparency, and only there can a ground hide anything: white inside an
 * outline keeps its shape on white. Lengths are in pixels; `hiddenOn` has one for each of `GREYS`.
 */
function measureContour({ data, width, height }: Raster): { length: number; hiddenOn: number[] } {
  const opacity = (pixel: number) => (data[4 * pixel + 3] ?? 0) / 255;
  const contrast = (pixel: number, level: number) =>
    Math.max(
      Math.abs((data[4 * pixel] ?? 0) - level),
      Math.abs((data[4 * pixel + 1] ?? 0) - level),
      Math.abs((data[4 * pixel + 2] ?? 0) - level),
    );
  const hiddenOn = GREYS.map(() => 0);
  let length = 0;

  function measureStep(first: number, second: number): void {
    const step = Math.abs(opacity(first) - opacity(second));
    if (step === 0) return;
    const inner = opacity(first) > opacity(second) ? first : second;
    const outer = first + second - inner;
    length += step;
    GREYS.forEach((level, index) => {
      // A fine outline may lie wholly in the outer pixel.
      const shown = Math.max(contrast(inner, level), contrast(outer, level) * opacity(outer));
      if (shown < MIN_CONTRAST) hiddenOn[index] = (hiddenOn[index] ?? 0) + step;
    });
  }

  for (let pixel = 0; pixel < width * height; pixel++) {
    if (pixel % width > 0) measureStep(pixel - 1, pixel);
    if (pixel >= width) measureStep(pixel - width, pixel);
  }
  return { length, hiddenOn };
}

function isAllInk({ data }: Raster, isSuch: (red: number, green: number, blue: number) => boolean): boolean {
  let [ink, other] = [0, 0];
  for (let at = 0; at < data.length; at += 4) {
    const alpha = data[at + 3] ?? 0;
    ink += alpha;
    if (!isSuch(data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0)) other += alpha;
  }
  return other <= ink * NEGLIGIBLE_INK_SHARE;
}

/** Hardly to be seen on white. */
function isPale(red: number, green: number, blue: number): boolean {
  return Math.min(red, green, blue) >= PALE_FROM_LEVEL;
}

function isLight(red: number, green: number, blue: number): boolean {
  return 0.3 * red + 0.59 * green + 0.11 * blue >= LIGHT_FROM_LUMA;
}
