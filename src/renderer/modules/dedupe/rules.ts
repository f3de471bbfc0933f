// How the review screens word what they show.

import { inMiB } from "@shared/bytes";
import { formatSimilarity } from "@shared/dedupe";
import type {
  DedupeHit,
  DedupeResultV2,
  DuplicateGroup,
  DuplicateItem,
  DuplicateType,
  FileFailure,
} from "@shared/types";

export const TYPE_LABELS: Record<DuplicateType, string> = {
  EXACT: "完全重复",
  NEAR_DUPLICATE: "高度相似",
  VISUAL_SIMILAR: "视觉相似",
  GALLERY_CONFLICT: "图库冲突",
};

export function describeSimilarity({ maxSimilarity }: DuplicateGroup): string {
  return maxSimilarity === undefined ? "-" : formatSimilarity(maxSimilarity);
}

/** Red, orange or yellow. The bounds are the default thresholds, whatever the settings say. */
export function simColor(similarity: number): string {
  if (similarity >= 0.92) return "text-danger";
  return similarity >= 0.85 ? "text-warning" : "text-[#7c6a00] dark:text-[#facc15]";
}

/** "2000 × 2000 · 1.50MB", without the part that is unknown. */
export function describeSize({ width, height, fileSize }: DuplicateItem): string {
  const parts = [width > 0 && `${width} × ${height}`, fileSize > 0 && `${inMiB(fileSize, 2)}MB`];
  return parts.filter(Boolean).join(" · ");
}

export function sortedHits({ galleryHits = [] }: DuplicateGroup): DedupeHit[] {
  return galleryHits.toSorted((a, b) => b.similarity - a.similarity);
}

/** Of all the archived look-alikes. Of a long series only the closest are listed. */
export function countHits({ galleryHits = [], hitCount = galleryHits.length }: DuplicateGroup): number {
  return hitCount;
}

export function describeBatch(total: number, { mode }: DedupeResultV2): string {
  return `本批图片：${total} 张（${mode === "gallery" ? "已含图库比对" : "仅自去重"}）`;
}

/** The failures that cost their file its export. A group's member goes by its decision, compared or not. */
export function outsideGroups(failures: FileFailure[], groups: DuplicateGroup[]): FileFailure[] {
  const members = new Set(groups.flatMap(({ items }) => items.map(({ filename }) => filename)));
  return failures.filter(({ file }) => !members.has(file));
}

export function csvRowCount({ groups, available, failed }: DedupeResultV2): number {
  return groups.reduce((rows, { items }) => rows + items.length, available.length + failed.length);
}
