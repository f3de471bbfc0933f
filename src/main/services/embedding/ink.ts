// Many designs are one ink on transparency. Their shape lies in the alpha channel alone, which no model
// sees: without a contrasting ground they would all arrive as one flat colour, and count as one design.

import type { Raster } from "@main/lib/raster";

/** The colour of a fainter pixel is mostly rounding noise once it has been scaled. */
const FAINT_BELOW_ALPHA = 32;
/** Wide enough for the black of drawing programs, which is (35, 31, 32), to count as black. */
const ONE_COLOUR_TOLERANCE = 48;

/** Whether nothing could be seen if the alpha channel were simply dropped. */
export function isFlatWithoutAlpha(pixels: Raster): boolean {
  return hasOneColour(pixels, (alpha) => alpha === 0 || alpha >= FAINT_BELOW_ALPHA);
}

/** Whether there is transparency, and a ground on which nothing could be seen. */
export function hasOneInk(pixels: Raster): boolean {
  const isOpaque = pixels.data.every((value, at) => at % 4 !== 3 || value === 255);
  return !isOpaque && hasOneColour(pixels, (alpha) => alpha >= FAINT_BELOW_ALPHA);
}

/** Black under a light ink, white under a dark one. The pixels have alpha. */
export function contrastingGround({ data }: Raster): string {
  let lightness = 0;
  for (let at = 0; at < data.length; at += 4) {
    const grey = 0.3 * (data[at] ?? 0) + 0.59 * (data[at + 1] ?? 0) + 0.11 * (data[at + 2] ?? 0);
    lightness += (grey - 128) * (data[at + 3] ?? 0);
  }
  return lightness > 0 ? "#000000" : "#ffffff";
}

function hasOneColour({ data, channels }: Raster, counts: (alpha: number) => boolean): boolean {
  if (channels !== 4) return false;
  return [0, 1, 2].every((channel) => {
    let [lowest, highest] = [255, 0];
    for (let at = 0; at < data.length; at += 4) {
      if (!counts(data[at + 3] ?? 0)) continue;
      lowest = Math.min(lowest, data[at + channel] ?? 0);
      highest = Math.max(highest, data[at + channel] ?? 0);
    }
    return highest - lowest <= ONE_COLOUR_TOLERANCE;
  });
}
