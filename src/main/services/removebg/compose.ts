import { FULL_COLOUR, openRaster, type Raster, toRaster } from "@main/lib/raster";
import { forEachStretch } from "@main/lib/time-slice";
import type { OutputFormat, RemoveBgTune } from "@shared/types";
import type { Sharp } from "sharp";
import { keepEnclosedInk, keepLooseInk } from "./keep-ink";
import type { MaskLog } from "./mask-log";
import { alphaTable, estimateBackgroundBias, shouldInvertMask } from "./mask-rules";
import { sampleInk } from "./own-alpha";

/** Up to this, a pixel is the haze that a model leaves on the background. */
const HAZE_ALPHA = 16;

/** A picture and the mask that the model gave for it. Composing changes neither. */
export interface Masked {
  picture: Raster;
  mask: Raster;
}

export function cutoutFormat({
  background,
  format,
}: Pick<RemoveBgTune, "background" | "format">): OutputFormat {
  return background.kind === "solid" && format === "jpg" ? "jpg" : "png";
}

/** What the mask leaves of the picture, on transparency. */
export async function cutOut({ picture, mask }: Masked, tune: RemoveBgTune, log: MaskLog): Promise<Raster> {
  const ink = sampleInk(picture);
  const inverted = shouldInvertMask(mask, ink);
  const autoBias = estimateBackgroundBias(mask, inverted);
  await log.note(mask, { inverted, autoBias, userCutoff: tune.alphaCutoff });

  const table = alphaTable(tune.alphaCutoff > 0 ? tune.alphaCutoff : autoBias, inverted);
  const cut = await lookUp(mask, table);
  // Whoever sets a cutoff by hand wants more removed, such as white that was left inside letters.
  const keepsInk = ink !== null && !(tune.alphaCutoff > 0);
  const alpha = await feather(keepsInk ? await keepEnclosedInk(cut) : cut, tune.featherPx);
  if (keepsInk) await keepLooseInk(alpha, picture);
  return multiplyAlpha(picture, alpha.data);
}

export async function isAnythingLeft({ data }: Raster): Promise<boolean> {
  let isFound = false;
  await forEachStretch(data.length / 4, (start, end) => {
    for (let index = start; index < end && !isFound; index++)
      isFound = (data[index * 4 + 3] ?? 0) > HAZE_ALPHA;
  });
  return isFound;
}

/** The cut-out on its background, ready to be encoded in its format. */
export function onBackground(pixels: Raster, tune: RemoveBgTune): Sharp {
  const cutout = openRaster(pixels);
  if (tune.background.kind === "solid") cutout.flatten({ background: tune.background.color });
  if (cutoutFormat(tune) === "png") return cutout.png();
  return cutout.jpeg({ quality: tune.jpgQuality ?? 90, ...FULL_COLOUR });
}

async function lookUp(mask: Raster, table: Uint8Array): Promise<Raster> {
  const values = mask.data;
  const data = new Uint8Array(values.length);
  await forEachStretch(values.length, (start, end) => {
    for (let index = start; index < end; index++) data[index] = table[values[index] ?? 0] ?? 0;
  });
  return { ...mask, data };
}

async function feather(alpha: Raster, featherPx: number): Promise<Raster> {
  if (!(featherPx > 0)) return alpha;
  const sigma = Math.min(10, Math.max(0.3, featherPx));
  // By default the curve is cut off at a fifth of its height, which leaves nothing of half a pixel's blur.
  // And in whole numbers that blur turns 255 into 247: the whole subject would be slightly transparent.
  return toRaster(openRaster(alpha).blur({ sigma, minAmplitude: 0.03, precision: "float" }));
}

/** What becomes wholly transparent keeps no colour: the removed background must not travel on in the file. */
async function multiplyAlpha(picture: Raster, alpha: Uint8Array): Promise<Raster> {
  const { data: source, channels } = picture;
  const data = new Uint8Array(alpha.length * 4);
  await forEachStretch(alpha.length, (start, end) => {
    for (let index = start; index < end; index++) {
      const from = index * channels;
      const ownAlpha = channels === 4 ? (source[from + 3] ?? 0) : 255;
      const opacity = ((ownAlpha * (alpha[index] ?? 0) + 127) / 255) | 0;
      if (opacity === 0) continue;
      data[index * 4] = source[from] ?? 0;
      data[index * 4 + 1] = source[from + 1] ?? 0;
      data[index * 4 + 2] = source[from + 2] ?? 0;
      data[index * 4 + 3] = opacity;
    }
  });
  return { ...picture, data, channels: 4 };
}
