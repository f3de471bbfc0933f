import type { Raster } from "@main/lib/raster";

/** Indexes of pixels, sampled on a grid. */
export interface InkSamples {
  clear: number[];
  inked: number[];
}

const SAMPLES_PER_SIDE = 128;
/** With less, it is a photo with rounded corners, whose background is still to be found. */
const MIN_CLEAR_SHARE = 0.1;

/** Where a design on transparency has its ink, and where none. Null for any other picture. */
export function sampleInk({ data, width, height, channels }: Raster): InkSamples | null {
  if (channels !== 4) return null;
  const samples: InkSamples = { clear: [], inked: [] };
  for (let y = 0; y < height; y += Math.ceil(height / SAMPLES_PER_SIDE)) {
    for (let x = 0; x < width; x += Math.ceil(width / SAMPLES_PER_SIDE)) {
      const index = y * width + x;
      samples[data[index * 4 + 3] === 0 ? "clear" : "inked"].push(index);
    }
  }
  const { clear, inked } = samples;
  return clear.length >= (clear.length + inked.length) * MIN_CLEAR_SHARE ? samples : null;
}
