// What a match with an entry of the risk library says of a design.

import type { InfringementFinding } from "@shared/types";
import type { RiskMatchEntry } from "../library/match-repo";
import { capLevelByEntryVerdict, effectiveVerdict } from "../library/rules";

/** For the very same file. */
export function contentFinding(entry: RiskMatchEntry): InfringementFinding {
  const label = effectiveVerdict(entry) === "suspect" ? "与疑似风险库图片完全相同" : "与风险库图片完全相同";
  return { ...hitOn(entry, true), source: "sha256", label, confidence: 100, similarity: 1 };
}

export function hitOn(entry: RiskMatchEntry, isClose: boolean) {
  return {
    riskLevel: capLevelByEntryVerdict(isClose ? "high" : "medium", effectiveVerdict(entry)),
    ...referenceTo(entry),
    entryDesc: entry.description,
    description: null,
    confidence: null,
  };
}

export function referenceTo({ category, id, title, imagePath }: RiskMatchEntry) {
  return { category, entryId: id, entryTitle: title, entryImage: imagePath };
}
