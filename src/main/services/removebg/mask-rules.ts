// How a model's mask is read: a picture's corners are taken for background, and its middle for the subject.

import type { Raster } from "@main/lib/raster";
import type { InkSamples } from "./own-alpha";

/** The alpha that the background keeps at most. */
const TAIL_HEIGHT = 3;

/**
 * Some exports of a model mark the background instead of the subject. A design on transparency tells by its
 * own alpha which is which: a frame has its ink in the corners and none in the middle.
 */
export function shouldInvertMask(mask: Raster, ink: InkSamples | null = null): boolean {
  const shortSide = Math.min(mask.width, mask.height);
  if (shortSide < 20) return false;
  const valuesAt = (indexes: number[]) => indexes.map((index) => mask.data[index] ?? 0);
  const background = mean(
    ink ? valuesAt(ink.clear) : cornerValues(mask, Math.min(20, Math.floor(shortSide / 10))),
  );
  const subject = mean(ink ? valuesAt(ink.inked) : centreValues(mask));
  return background > 100 && background - subject > 40;
}

/** The haze that the model left on the background; 0 where the subject reaches into the corners. */
export function estimateBackgroundBias(mask: Raster, inverted = false): number {
  const shortSide = Math.min(mask.width, mask.height);
  if (shortSide < 40) return 0;
  const stored = cornerValues(mask, Math.min(40, Math.floor(shortSide / 8)));
  const values = inverted ? stored.map((value) => 255 - value) : stored;
  if (values.filter((value) => value < 32).length * 100 < values.length * 15) return 0;

  const low = values.filter((value) => value < 80).sort((a, b) => a - b);
  return Math.min(64, (low[Math.floor(low.length * 0.9)] ?? 0) + 6);
}

/** The alpha for each of the 256 values of a mask, with the inversion and the cutoff in one step. */
export function alphaTable(base: number, inverted: boolean): Uint8Array {
  const band = Math.min(64, Math.max(8, 255 - base));
  return Uint8Array.from({ length: 256 }, (_, value) =>
    softCutoff(inverted ? 255 - value : value, base, band),
  );
}

/** Next to nothing up to `base`, then a smooth rise to opaque over `band` values. */
function softCutoff(value: number, base: number, band: number): number {
  const start = Math.min(255, Math.max(0, base));
  if (value <= start) return start === 0 ? 0 : Math.round((value / start) ** 2 * TAIL_HEIGHT);
  if (value >= start + band) return 255;

  const t = (value - start) / band;
  const floorAlpha = (start / 255) ** 2 * TAIL_HEIGHT;
  return Math.round(floorAlpha + (255 - floorAlpha) * t * t * (3 - 2 * t));
}

function cornerValues({ data, width, height }: Raster, side: number): number[] {
  const values: number[] = [];
  for (let row = 0; row < side; row++) {
    for (const y of [row, height - 1 - row]) {
      const [start, end] = [y * width, (y + 1) * width];
      values.push(...data.subarray(start, start + side), ...data.subarray(end - side, end));
    }
  }
  return values;
}

/** Samples of the middle ninth. */
function centreValues({ data, width, height }: Raster): number[] {
  const step = Math.max(1, Math.floor(Math.min(width, height) / 80));
  const values: number[] = [];
  for (let y = Math.floor(height / 3); y < Math.floor((2 * height) / 3); y += step) {
    for (let x = Math.floor(width / 3); x < Math.floor((2 * width) / 3); x += step) {
      values.push(data[y * width + x] ?? 0);
    }
  }
  return values;
}

function mean(values: number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}
