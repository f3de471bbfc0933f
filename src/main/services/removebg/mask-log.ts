/*
 * Logs how a model's masks look, from the readings that composing has already made. `note` may be
 * called for every picture: the first call describes its mask by a histogram, and the first
 * inverted mask brings a warning. Two flags in the instance hold this back afterwards, so a new
 * instance speaks again.
 */
import type { Raster } from "@main/lib/raster";
import { forEachStretch } from "@main/lib/time-slice";
import { logInfo, logWarn } from "@main/services/logger";

interface Reading {
  inverted: boolean;
  autoBias: number;
  userCutoff: number;
}

/** What helps to judge a model, said once for each load and not for each of a thousand pictures. */
export class MaskLog {
  /**
   * Kept apart from `hasDescribed`, because the first inverted mask may come after the one that
   * was described.
   */
  private hasWarned = false;
  private hasDescribed = false;

  async note(mask: Raster, { inverted, autoBias, userCutoff }: Reading): Promise<void> {
    if (inverted && !this.hasWarned) {
      this.hasWarned = true;
      logWarn(
        "MAIN",
        "[removebg] 检测到模型输出语义反相，已自动校正（若效果异常，请在设置中换一个抠图组件）",
      );
    }
    if (this.hasDescribed) return;
    // Set before the first await, so that a second call made during the counting does not describe
    // its mask too.
    this.hasDescribed = true;

    const counts = await histogramOf(mask.data);
    // Value v trades places with 255 - v, so the figures are those of the corrected mask.
    if (inverted) counts.reverse();
    // The limit is for a share of 1: with 1000 pixels, p90 is rank 900 and max is rank 999, the
    // last one.
    const at = (share: number) =>
      valueAtRank(counts, Math.min(mask.data.length - 1, Math.floor(mask.data.length * share)));
    logInfo(
      "MAIN",
      `[removebg] mask stats: invert=${inverted} min=${at(0)} p10=${at(0.1)} med=${at(0.5)} p90=${at(0.9)} max=${at(1)} autoBias=${autoBias} userCutoff=${userCutoff}`,
    );
  }
}

async function histogramOf(values: Uint8Array): Promise<Uint32Array> {
  const counts = new Uint32Array(256);
  await forEachStretch(values.length, (start, end) => {
    for (let index = start; index < end; index++) {
      const value = values[index] ?? 0;
      counts[value] = (counts[value] ?? 0) + 1;
    }
  });
  return counts;
}

function valueAtRank(counts: Uint32Array, rank: number): number {
  let passed = 0;
  return counts.findIndex((count) => {
    passed += count;
    // Ranks start at 0, hence "greater than": with counts 3, 0, 5, rank 2 is value 0 and rank 3 is
    // value 2.
    return passed > rank;
  });
}
