import { CATEGORY_LABELS } from "@shared/infringement-groups";
import type {
  RiskCategory,
  RiskEntry,
  RiskHealthSuggestion,
  RiskLevel,
  RiskMergedSnapshot,
  RiskSource,
  RiskVerdict,
} from "@shared/types";

type Judgement = Pick<RiskMergedSnapshot, "source" | "verdict">;

const RISK_SOURCE_AUTHORITY: Readonly<Record<RiskSource, number>> = {
  temu: 100,
  manual: 90,
  cloud: 60,
  thirdparty: 50,
};

const VERDICTS_MILDEST_FIRST: RiskVerdict[] = ["normal", "suspect", "violation"];

const REVIEW_SAMPLE_PREFIX = "review-neg:";

/**
 * Among equal sources the graver verdict counts. Where that is the same too the first stays, so a plain folder
 * of images cannot wash out a detailed report.
 */
export function shouldReplaceVerdict(existing: Judgement, incoming: Judgement): boolean {
  return compareWeight(incoming, existing) > 0;
}

/** An entry that was switched off is the seller's own judgement. Only a platform's new ruling outweighs that. */
export function overrulesSwitch(
  { mergedRecords }: Pick<RiskEntry, "mergedRecords">,
  { source, verdict, externalRef }: Judgement & Pick<RiskMergedSnapshot, "externalRef">,
): boolean {
  const isKnown = mergedRecords.some(
    (other) => other.source === source && other.verdict === verdict && other.externalRef === externalRef,
  );
  return !isKnown && verdict !== "normal" && authorityOf(source) > authorityOf("manual");
}

/** The earliest among equals. */
export function mostAuthoritative(snapshots: readonly RiskMergedSnapshot[]): RiskMergedSnapshot | undefined {
  return snapshots.toSorted((a, b) => compareWeight(b, a))[0];
}

/** Each batch keeps its own, even of the same source and reference: its verdict must outlast the other's roll-back. */
export function withSnapshots(
  held: readonly RiskMergedSnapshot[],
  incoming: readonly RiskMergedSnapshot[],
): RiskMergedSnapshot[] {
  const keyOf = ({ batchId, source, externalRef, verdict }: RiskMergedSnapshot) =>
    [batchId, source, verdict, externalRef].join(":");
  const snapshots = [...held];
  for (const snapshot of incoming) {
    if (!snapshots.some((other) => keyOf(other) === keyOf(snapshot))) snapshots.push(snapshot);
  }
  return snapshots;
}

export function effectiveVerdict(entry: { verdict: RiskVerdict; demoted?: boolean }): RiskVerdict {
  return entry.demoted && entry.verdict === "violation" ? "suspect" : entry.verdict;
}

export function capLevelByEntryVerdict<Level extends RiskLevel>(
  level: Level,
  verdict: RiskVerdict,
): Level | "medium" {
  return verdict === "suspect" && level === "high" ? "medium" : level;
}

export function falsePositiveRate(confirmed: number, falsePositives: number): number | null {
  const reviews = confirmed + falsePositives;
  return reviews === 0 ? null : falsePositives / reviews;
}

export function healthSuggestion(
  hits: number,
  confirmed: number,
  falsePositives: number,
): RiskHealthSuggestion {
  const rate = falsePositiveRate(confirmed, falsePositives);
  if (rate === null) return null;
  if (hits >= 5 && rate >= 0.7) return "disable";
  if (confirmed >= 3 && rate <= 0.2) return "trusted";
  return hits >= 5 && rate >= 0.5 ? "demote" : null;
}

/** The reference of the negative sample that says: this image is not that entry. */
export function reviewSampleRef(sha256: string, entryId: number): string {
  return `${REVIEW_SAMPLE_PREFIX}${sha256}:${entryId}`;
}

export function isReviewSampleRef(externalRef: string | null): boolean {
  return externalRef?.startsWith(REVIEW_SAMPLE_PREFIX) ?? false;
}

export function isRiskSource(value: unknown): value is RiskSource {
  return typeof value === "string" && Object.hasOwn(RISK_SOURCE_AUTHORITY, value);
}

export function isRiskCategory(value: unknown): value is RiskCategory {
  return typeof value === "string" && Object.hasOwn(CATEGORY_LABELS, value);
}

export function cleanKeywords(keywords: readonly string[]): string[] {
  return keywords.map((keyword) => keyword.trim()).filter(Boolean);
}

function compareWeight(a: Judgement, b: Judgement): number {
  const gravity = ({ verdict }: Judgement) => VERDICTS_MILDEST_FIRST.indexOf(verdict);
  return authorityOf(a.source) - authorityOf(b.source) || gravity(a) - gravity(b);
}

/** Stored snapshots may name a source that this version does not know. */
function authorityOf(source: RiskSource): number {
  return RISK_SOURCE_AUTHORITY[source] ?? 0;
}
