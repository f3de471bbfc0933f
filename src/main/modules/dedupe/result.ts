/*
 * Holds what a deduplication run gathers and turns it into the two result shapes that callers
 * receive. A run starts from empty findings, which its stages fill; the groups are then listed and
 * passed back in beside the findings to build the result. Both shapes share one outcome, and so
 * the same timestamp, but carry the duplicates differently.
 */
import { isAutoProcessed } from "@shared/dedupe";
import type { DedupeMode, DedupeStageStats, DuplicateGroup } from "@shared/types";
import type { SpecOutcome } from "./archive";
import type { GalleryConflict } from "./gallery-match";
import type { NewVectors, ScannedVec } from "./new-vectors";
import type { PipelineResult } from "./service";

/** What the stages of a run have found. */
export interface Findings extends NewVectors {
  total: number;
  /** Of the members that the settled exact and perceptual groups keep. */
  keeperVectors: ScannedVec[];
  exactGroups: DuplicateGroup[];
  phashGroups: DuplicateGroup[];
  selfGroups: DuplicateGroup[];
  conflicts: GalleryConflict[];
  /** Archived images that could not be compared with. */
  uncompared: number;
  specUpgraded?: SpecOutcome;
}

/**
 * Builds new arrays on each call, so that runs never share them. `specUpgraded` stays absent until
 * it is set.
 */
export function noFindings(): Findings {
  return {
    total: 0,
    vectors: [],
    failed: [],
    keeperVectors: [],
    exactGroups: [],
    phashGroups: [],
    selfGroups: [],
    conflicts: [],
    uncompared: 0,
  };
}

export function listGroups({ exactGroups, phashGroups, selfGroups, conflicts }: Findings): DuplicateGroup[] {
  return [...exactGroups, ...phashGroups, ...selfGroups, ...conflicts.map(({ group }) => group)];
}

/**
 * The counts and the `v2` groups come from `groups`, not from the findings, so a group left out of
 * that list is missing there too. Of 5 groups with 2 auto-processed, 3 need review.
 */
export function buildResults(
  mode: DedupeMode,
  { total, vectors, failed, selfGroups, conflicts, uncompared, specUpgraded }: Findings,
  groups: DuplicateGroup[],
  stages: DedupeStageStats[],
): PipelineResult {
  const available = vectors.map(({ meta }) => ({ file: meta.filename, path: meta.path }));
  const outcome = { mode, total, available, failed, scannedAt: new Date().toISOString() };
  const autoProcessed = groups.filter(isAutoProcessed).length;
  const hitGroups = conflicts.map(({ hitGroup }) => hitGroup);
  // The old lists stay empty in `v2` and are filled only in `legacy`, where a hit group with a
  // verdict other than block or review appears in neither list.
  return {
    v2: {
      ...outcome,
      groups,
      stages,
      autoProcessed,
      needsReview: groups.length - autoProcessed,
      ...(uncompared > 0 && { uncompared }),
      ...(specUpgraded && { specUpgraded }),
      blocked: [],
      review: [],
      selfDup: [],
    },
    legacy: {
      ...outcome,
      blocked: hitGroups.filter(({ verdict }) => verdict === "block"),
      review: hitGroups.filter(({ verdict }) => verdict === "review"),
      selfDup: selfGroups.map(({ items, maxSimilarity = 0 }) => ({
        files: items.map(({ filename }) => filename),
        maxSimilarity,
      })),
    },
  };
}
