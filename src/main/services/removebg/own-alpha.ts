import type { Raster } from "@main/lib/raster";
import { forEachStretch } from "@main/lib/time-slice";

/** Indexes of pixels, sampled on a grid. */
export interface InkSamples {
  clear: number[];
  inked: number[];
}

const SAMPLES_PER_SIDE = 128;
/** With less, it is a photo with rounded corners, whose background is still to be found. */
const MIN_CLEAR_SHARE = 0.1;
/** From here on the mask keeps a pixel, and the step to wholly kept cannot be seen. */
const KEPT_FROM_ALPHA = 224;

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

/**
 * A model sees through an outline: it takes a clock's face or white lettering in a ring for background.
 * A design on transparency has its real holes already, so only what can be reached from outside may go.
 */
export async function keepEnclosedInk(alpha: Raster): Promise<Raster> {
  const { data: given, width } = alpha;
  const area = given.length;
  const data = new Uint8Array(area).fill(255);
  const queue = new Uint32Array(area);
  let queued = 0;

  function reach(index: number): void {
    const value = given[index] ?? 0;
    if (value >= KEPT_FROM_ALPHA || data[index] !== 255) return;
    data[index] = value;
    queue[queued++] = index;
  }

  for (let x = 0; x < width; x++) [x, area - width + x].forEach(reach);
  for (let start = 0; start < area; start += width) [start, start + width - 1].forEach(reach);
  // A step past the end of a row lands on the opposite edge, which has been reached already.
  await forEachStretch(area, (start, end) => {
    for (let place = start; place < end && place < queued; place++) {
      const index = queue[place] ?? 0;
      if (index > 0) reach(index - 1);
      if (index + 1 < area) reach(index + 1);
      if (index >= width) reach(index - width);
      if (index + width < area) reach(index + width);
    }
  });
  return { ...alpha, data };
}
