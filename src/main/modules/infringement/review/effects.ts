// What a verdict does to the risk library, and the way back. All of it runs inside the verdict's transaction.

import type { InfringementFinding, InfringementResultItem, RiskEntry } from "@shared/types";
import { reviewSampleRef } from "../library/rules";
import * as riskStore from "../risk-store";
import type { Deposit } from "./deposit";
import type { CloudFalsePositive, ReviewEffects } from "./review-event-repo";

export function applyRisk(
  { sha256, findings }: InfringementResultItem,
  deposit: Deposit | null,
): Partial<ReviewEffects> {
  const confirmed = new Set(matchedEntryIds(findings));
  const entryIds: number[] = [];

  // Asked again, because a package import may have brought the design since the deposit was prepared.
  const known = deposit && riskStore.getBySha256(sha256);
  if (known) {
    confirmed.add(known.id);
  } else if (deposit?.entry) {
    const id = riskStore.insert(deposit.entry);
    entryIds.push(id);
    if (deposit.isConfirmed) confirmed.add(id);
  }

  riskStore.markConfirmedRisk([...confirmed]);
  return { entryIds, confirmedIds: [...confirmed] };
}

export function applySafe({ sha256, findings }: InfringementResultItem): Partial<ReviewEffects> {
  const falsePositiveIds = matchedEntryIds(findings);
  riskStore.markFalsePositive(falsePositiveIds);
  const negativeIds = falsePositiveIds.flatMap((entryId) => addNegativeSample(sha256, entryId) ?? []);

  const cloudFp = countCloudFindings(findings);
  for (const { service, label, delta } of cloudFp) riskStore.incCloudFalsePositive(service, label, delta);
  return { falsePositiveIds, negativeIds, cloudFp: cloudFp.length > 0 ? cloudFp : null };
}

/** Pictures that were copied into the risk library's folder stay there. */
export function reverseEffects(effects: ReviewEffects): void {
  riskStore.delete(effects.negativeIds);
  withdrawEntries(effects.entryIds);
  riskStore.setCounters(effects.confirmedIds, "confirmed_risk", -1);
  riskStore.setCounters(effects.falsePositiveIds, "false_positive", -1);
  for (const { service, label, delta } of effects.cloudFp ?? [])
    riskStore.incCloudFalsePositive(service, label, -delta);
}

/** Takes back what an earlier verdict added. Answers the entries that are gone: others may be a package's by now. */
export function withdrawEntries(ids: number[]): RiskEntry[] {
  return ids.flatMap((id) => {
    const entry = riskStore.getById(id);
    return entry && riskStore.withdrawEntry(entry, null, riskStore.mergingBatchOf(id)) ? entry : [];
  });
}

function matchedEntryIds(findings: InfringementFinding[]): number[] {
  return [...new Set(findings.flatMap(({ entryId }) => entryId ?? []))];
}

/** Null when the entry is gone, or has a sample of this design already. */
function addNegativeSample(sha256: string, entryId: number): number | null {
  const entry = riskStore.getById(entryId);
  const externalRef = reviewSampleRef(sha256, entryId);
  if (!entry || riskStore.getByExternalRef("manual", externalRef)) return null;
  return riskStore.insert({
    source: "manual",
    verdict: "normal",
    kind: "negative",
    category: entry.category,
    title: `负样本：${entry.title}`,
    description: `人工确认命中为误报（图片 ${sha256.slice(0, 12)}）`,
    externalRef,
    negativeOf: entry.externalRef || entry.sha256,
  });
}

function countCloudFindings(findings: InfringementFinding[]): CloudFalsePositive[] {
  const counts: CloudFalsePositive[] = [];
  for (const finding of findings.filter(({ source }) => source === "cloud")) {
    const service = finding.service ?? "unknown";
    const count = counts.find((other) => other.service === service && other.label === finding.label);
    if (count) count.delta++;
    else counts.push({ service, label: finding.label, delta: 1 });
  }
  return counts;
}
