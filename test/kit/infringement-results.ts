/** Results of an infringement check that no check has made. */
import type { InfringementFinding, InfringementResultItem, InfringementSummary } from "@shared/types";

/** Clear unless the fields say otherwise. The name is its hash too. */
export function testResult(
  name: string,
  fields: Partial<InfringementResultItem> = {},
): InfringementResultItem {
  // The given fields are spread last and win, but nothing is derived from them: a conclusion of
  // "high" still has no findings unless they are passed too.
  return {
    path: `/designs/${name}.png`,
    filename: `${name}.png`,
    sha256: name,
    phash: null,
    conclusion: "none",
    coverage: "local_only",
    review: "unreviewed",
    findings: [],
    signals: [],
    cloudCalled: false,
    fromCache: false,
    ...fields,
  };
}

/**
 * A high-risk trademark match by perceptual hash, with full similarity, unless the fields say
 * otherwise.
 */
export function testFinding(fields: Partial<InfringementFinding> = {}): InfringementFinding {
  return {
    source: "phash",
    riskLevel: "high",
    category: "trademark",
    entryId: 1,
    entryTitle: "勾形标志",
    label: "构图近似",
    description: null,
    confidence: null,
    similarity: 1,
    ...fields,
  };
}

/**
 * Only the total and the four conclusion counts follow from the items: one "high" and one "none"
 * give total 2, high 1, none 1. The rest is fixed, so `cloudCalled` stays 0 even if an item says
 * it called the cloud.
 */
export function testSummary(items: InfringementResultItem[]): InfringementSummary {
  const count = (conclusion: string) => items.filter((item) => item.conclusion === conclusion).length;
  return {
    batchId: "batch",
    scannedAt: "2026-03-01T08:00:00.000Z",
    total: items.length,
    high: count("high"),
    medium: count("medium"),
    none: count("none"),
    notChecked: count("not_checked"),
    cloudCalled: 0,
    cacheHits: 0,
    coverage: "local_only",
    failed: [],
    localEntries: 1,
    cloudServicesCalled: [],
    riskLibraryRevision: 1,
    items,
  };
}
