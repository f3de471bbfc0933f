import { toggled } from "@renderer/lib/sets";
import { containsText } from "@shared/compare-text";
import type { ArchiveLevel, LabelWithCount, ScopeFacet } from "@shared/types";

const HOUR_MS = 3_600_000;
const MINUTE_MS = 60_000;
const MAX_NAMED_IN_CHIP = 3;

export const QUICK_RANGES = [
  { label: "近一天", spanMs: 24 * HOUR_MS },
  { label: "近七天", spanMs: 7 * 24 * HOUR_MS },
  { label: "近一月", spanMs: 30 * 24 * HOUR_MS },
];

export const AVAILABILITY_NAMES = { all: "全部", available: "在架", unavailable: "已下架" };

/** The lower bound that lies `spanMs` back, on a full minute. */
export function boundBefore(spanMs: number, now = Date.now()): string {
  const time = new Date(now - spanMs);
  const local = new Date(time.getTime() - time.getTimezoneOffset() * MINUTE_MS);
  return `${local.toISOString().slice(0, 16).replace("T", " ")}:00`;
}

export function isQuickRange(spanMs: number, from: string, to: string, now = Date.now()): boolean {
  return to === "" && Math.abs(Date.parse(boundToInput(from)) - (now - spanMs)) < MINUTE_MS;
}

export function boundToInput(bound: string): string {
  return bound.slice(0, 16).replace(" ", "T");
}

/** Empty for an emptied field, and null for what is no date and time. The last minute of a range counts whole. */
export function inputToBound(value: string, end: "from" | "to"): string | null {
  if (value === "") return "";
  const second = end === "from" ? "00" : "59";
  return Number.isNaN(Date.parse(value)) ? null : `${value.slice(0, 16).replace("T", " ")}:${second}`;
}

export function dateChipText(importedFrom: string, importedTo: string): string {
  const [from, to] = [importedFrom.slice(0, 10), importedTo.slice(0, 10)];
  if (from && to) return `日期：${from} ~ ${to}`;
  return from ? `日期：${from} 起` : `日期：至 ${to}`;
}

export function scopeChipText(names: string[]): string {
  const more = names.length > MAX_NAMED_IN_CHIP ? ` 等 ${names.length} 项` : "";
  return `范围：${names.slice(0, MAX_NAMED_IN_CHIP).join("、")}${more}`;
}

/** The id stands in for a record that is not in the list. */
export function nameOf(id: number, records: { id: number; name: string }[]): string {
  return records.find((record) => record.id === id)?.name ?? String(id);
}

/** An undo may have brought back the facet of another level, whose ids mean nothing here. */
export function facetIds(facet: ScopeFacet | null, type: ArchiveLevel): number[] {
  return facet?.type === type ? facet.ids : [];
}

export function toggleFacet(facet: ScopeFacet | null, type: ArchiveLevel, id: number): ScopeFacet | null {
  const ids = [...toggled(facetIds(facet, type), id)];
  return ids.length > 0 ? { type, ids } : null;
}

export function labelsMatching<T extends { name: string }>(labels: T[], text: string): T[] {
  return labels.filter(({ name }) => containsText(name, text));
}

const byName = new Intl.Collator("zh-Hans-CN").compare;

/** With their counts under the other conditions: the chosen ones first, then those with most images. */
export function labelOptions(
  labels: LabelWithCount[],
  counts: Map<number, number> | null,
  chosenIds: number[],
) {
  return labels
    .map(({ id, name, imageCount }) => ({
      id,
      name,
      count: counts ? (counts.get(id) ?? 0) : imageCount,
      isChosen: chosenIds.includes(id),
    }))
    .sort((a, b) => Number(b.isChosen) - Number(a.isChosen) || b.count - a.count || byName(a.name, b.name));
}
