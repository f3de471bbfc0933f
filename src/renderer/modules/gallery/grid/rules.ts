import { CONCLUSION_META, COVERAGE_META, REVIEW_LABELS } from "@shared/infringement-groups";
import type { InfringementBadgeInfo } from "@shared/types";

export const CELL = 208;
export const GAP = 12;
const MIN_COLS = 2;
const MAX_COLS = 10;

export function columnCount(widthPx: number): number {
  return Math.min(MAX_COLS, Math.max(MIN_COLS, Math.floor((widthPx + GAP) / (CELL + GAP))));
}

/** Alike in both themes. Repeats of one pattern often reach no more than the third step. */
export function similarityColor(similarity: number): string {
  if (similarity >= 0.85) return "#dc2626";
  if (similarity >= 0.6) return "#c2410c";
  return similarity >= 0.35 ? "#a16207" : "#52525b";
}

export function infringementTitle({ conclusion, coverage, review }: InfringementBadgeInfo): string {
  return `侵权自检：${CONCLUSION_META[conclusion].label} · ${COVERAGE_META[coverage].label} · ${REVIEW_LABELS[review]}`;
}

/** The part of a file's hash that makes the window load a replaced picture again. */
export function versionOf({ fileHash }: { fileHash: string }): string {
  return fileHash.slice(0, 10);
}
