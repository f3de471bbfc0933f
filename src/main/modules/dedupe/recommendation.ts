/*
 * Ranks copies by a weighted score of pixel count and file size and proposes the highest. The
 * score picks the winner and, through its lead over the runner-up, sets the confidence. The
 * reasons come from the raw, uncapped measures instead, so a winner may lead in neither of them.
 */
import { inMiB, MIB } from "@shared/bytes";
import type { DuplicateItem, KeepRecommendation } from "@shared/types";

const MAX_RESOLUTION_FOR_SCORING = 7680 * 4320;
const MAX_BYTES_FOR_SCORING = 10 * MIB;
const RESOLUTION_WEIGHT = 0.6;
const SIZE_WEIGHT = 0.4;
/** A lead of 0.2 gives full confidence. */
const CONFIDENCE_FACTOR = 5;

type Measures = Pick<DuplicateItem, "width" | "height" | "fileSize">;

/** Proposes the copy that will print best; of equal ones, the first. */
export function recommendKeep(items: readonly (Measures & { id: string })[]): KeepRecommendation | undefined {
  // `toSorted` is stable and leaves the caller's list as it was; stability keeps the first of
  // equal copies in front.
  const [best, second] = items.toSorted((a, b) => scoreItem(b) - scoreItem(a));
  if (!best || !second) return undefined;
  return {
    keepItemId: best.id,
    reason: listReasons(best, items),
    confidence: Math.min(1, (scoreItem(best) - scoreItem(second)) * CONFIDENCE_FACTOR),
  };
}

/** From 0 to 1. */
export function scoreItem(item: Measures): number {
  const resolution = Math.min(1, pixelsOf(item) / MAX_RESOLUTION_FOR_SCORING);
  // 5 MiB gives 0.5 here and adds 0.2 to the score; whatever exceeds 10 MiB counts as 10.
  const size = Math.min(1, Math.max(0, item.fileSize) / MAX_BYTES_FOR_SCORING);
  return RESOLUTION_WEIGHT * resolution + SIZE_WEIGHT * size;
}

function listReasons(best: Measures, items: readonly Measures[]): string[] {
  // A tie for the top still counts as a lead, but zero does not.
  const leadsIn = (measure: (item: Measures) => number) =>
    measure(best) > 0 && items.every((item) => measure(item) <= measure(best));

  const reasons: string[] = [];
  if (leadsIn(pixelsOf)) reasons.push(`最高分辨率 ${best.width}×${best.height}`);
  if (leadsIn((item) => item.fileSize)) reasons.push(`最大文件 ${inMiB(best.fileSize)}MB`);
  return reasons.length > 0 ? reasons : ["综合评分最高"];
}

function pixelsOf({ width, height }: Measures): number {
  return width * height;
}
