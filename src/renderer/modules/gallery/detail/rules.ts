import type { ImageDetail, ImageLabel, LabelWithCount } from "@shared/types";
import { labelsMatching } from "../filter-bar/rules";

const MOST_USED_CANDIDATES = 6;
const MATCHING_CANDIDATES = 8;

/** The labels that the image lacks: the most used ones, or those that match the query. */
export function labelCandidates(
  labels: LabelWithCount[],
  attached: ImageLabel[],
  query: string,
): LabelWithCount[] {
  const free = labels.filter(({ id }) => !attached.some(({ labelId }) => labelId === id));
  if (!query.trim()) return free.sort((a, b) => b.imageCount - a.imageCount).slice(0, MOST_USED_CANDIDATES);
  return labelsMatching(free, query)
    .sort((a, b) => a.name.localeCompare(b.name))
    .slice(0, MATCHING_CANDIDATES);
}

/** The item code that the image's cell shows: in a store that reuses it, that store's. */
export function codeInStore({ name, placements }: ImageDetail, storeId: number | null): string {
  return placements.find((placement) => placement.storeId === storeId)?.code ?? name;
}

export function percentOf(confidence: number | null): string {
  return `${Math.round((confidence ?? 0) * 100)}%`;
}

export function describeFormat({ width, height, format }: ImageDetail): string {
  return `${width}×${height} · ${format.toUpperCase()}`;
}
