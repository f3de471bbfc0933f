// A stored result says what the risk library held at its check. Whether the very same file is listed costs one
// look-up, so that is asked again whenever a result is shown, reviewed or exported.

import { primaryFinding } from "@shared/infringement-groups";
import type { InfringementFinding, InfringementResultItem } from "@shared/types";
import { matchContents } from "../library/match-repo";
import { getLatestEventInForce } from "../review/review-event-repo";
import { contentFinding } from "./local-findings";
import { conclusionOf, coverageOf, includesCloud } from "./rules";

type Result = Pick<InfringementResultItem, "sha256" | "findings" | "coverage" | "conclusion" | "review">;

/** It only condemns: an entry that has been withdrawn may have spared the design all further comparison. */
export function asOfNow<Stored extends Result>(results: Stored[]): Stored[] {
  const entries = matchContents(results.map(({ sha256 }) => sha256));
  return results.map((result) => {
    const entry = entries.get(result.sha256);
    // A design that was confirmed as a risk may be that very entry, and would be its own reason.
    if (!entry || result.review === "risk") return result;

    const findings = [contentFinding(entry), ...result.findings.filter(({ source }) => source !== "sha256")];
    const coverage = coverageOf(true, includesCloud(result.coverage));
    const review = isOverruled({ ...result, findings }, result) ? "unreviewed" : result.review;
    return { ...result, findings, coverage, conclusion: conclusionOf(coverage, findings), review };
  });
}

/**
 * Whether a design was called safe before the very same file was known as a violation. `before` is its result
 * until then.
 */
export function isOverruled(
  checked: Pick<Result, "sha256" | "findings" | "review">,
  before: Pick<Result, "findings"> | null,
): boolean {
  if (checked.review !== "safe" || !isIdenticalViolation(primaryFinding(checked))) return false;
  // Reviews of older versions left no event.
  const event = getLatestEventInForce(checked.sha256);
  return !isIdenticalViolation(event ? event.finding : before && primaryFinding(before));
}

function isIdenticalViolation(finding: InfringementFinding | null): boolean {
  return finding?.source === "sha256" && finding.riskLevel === "high";
}
