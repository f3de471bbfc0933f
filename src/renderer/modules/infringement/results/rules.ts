import { containsText } from "@shared/compare-text";
import { classifyExportGroup } from "@shared/infringement-groups";
import type {
  InfringementConclusion,
  InfringementCoverage,
  InfringementExportGroup,
  InfringementFindingSource,
  InfringementResultItem,
  InfringementReview,
  InfringementSummary,
  RiskCategory,
} from "@shared/types";

type Item = InfringementResultItem;

export const CONCLUSION_ORDER: InfringementConclusion[] = ["high", "medium", "none", "not_checked"];
export const COVERAGE_ORDER: InfringementCoverage[] = ["none", "local_only", "cloud_only", "full"];
export const EXPORT_GROUP_ORDER: InfringementExportGroup[] = ["ready", "check", "reject", "unchecked"];

export interface FilterValues {
  conclusion: InfringementConclusion;
  coverage: InfringementCoverage;
  review: InfringementReview;
  source: InfringementFindingSource;
  category: RiskCategory;
}

/** An empty list does not filter. */
type FilterLists = { [Dimension in keyof FilterValues]: FilterValues[Dimension][] };
export type Filters = FilterLists & { search: string };

export const NO_FILTERS: Filters = {
  conclusion: [],
  coverage: [],
  review: [],
  source: [],
  category: [],
  search: "",
};

export function countOf(summary: InfringementSummary, conclusion: InfringementConclusion): number {
  return summary[conclusion === "not_checked" ? "notChecked" : conclusion];
}

/** Gravest first, and in the order of the scan within a conclusion. */
export function sortResults(items: readonly Item[]): Item[] {
  const rank = ({ conclusion }: Item) =>
    CONCLUSION_ORDER.includes(conclusion) ? CONCLUSION_ORDER.indexOf(conclusion) : CONCLUSION_ORDER.length;
  return items.toSorted((a, b) => rank(a) - rank(b));
}

export function filterResults(items: readonly Item[], filters: Filters): Item[] {
  return items.filter(
    (item) =>
      passes(filters.conclusion, [item.conclusion]) &&
      passes(filters.coverage, [item.coverage]) &&
      passes(filters.review, [item.review]) &&
      passes(
        filters.source,
        item.findings.map(({ source }) => source),
      ) &&
      passes(
        filters.category,
        item.findings.map(({ category }) => category),
      ) &&
      searchedTexts(item).some((text) => containsText(text, filters.search)),
  );
}

function passes<Value>(wanted: Value[], values: Value[]): boolean {
  return wanted.length === 0 || values.some((value) => wanted.includes(value));
}

function searchedTexts({ filename, findings, signals }: Item) {
  return [
    filename,
    ...findings.flatMap((finding) => [
      finding.label,
      finding.entryTitle,
      finding.entryDesc,
      finding.description,
    ]),
    ...signals.flatMap(({ label, detail }) => [label, detail]),
  ];
}

export function countActiveDimensions({ search: _search, ...lists }: Filters): number {
  return Object.values(lists).filter((list) => list.length > 0).length;
}

export function byExportGroup(items: readonly Item[]): Record<InfringementExportGroup, Item[]> {
  const groups: Record<InfringementExportGroup, Item[]> = { ready: [], check: [], reject: [], unchecked: [] };
  for (const item of items) groups[classifyExportGroup(item)].push(item);
  return groups;
}

export function awaitsReview({ review, conclusion, signals }: Item): boolean {
  return review === "unreviewed" && (conclusion === "high" || conclusion === "medium" || signals.length > 0);
}

export function countReviewed(items: readonly Item[]): number {
  return items.filter(({ review }) => review !== "unreviewed").length;
}

export function withHashes(items: readonly Item[], shas: Iterable<string>): Item[] {
  const wanted = new Set(shas);
  return items.filter(({ sha256 }) => wanted.has(sha256));
}
