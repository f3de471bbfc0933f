/*
 * Decides from plain data whether an image may be reused in a target. The image's own placements
 * are judged first and can block without any similarity; after them a close hit in the target
 * store blocks, and another close hit warns. findPlacementConflict also stands alone, so that
 * callers can apply the placement rules without hits.
 */
import type { ReusePrecheckItem } from "@shared/types";

/** Where one active placement lies. */
export interface PlacementScopeRef {
  storeId: number;
  categoryId: number;
}

export type ReuseTarget = PlacementScopeRef;

/** The similarity thresholds, shared with duplicate detection. */
interface JudgeConfig {
  hard: number;
  gray: number;
}

export interface SimilarHit {
  similarity: number;
  placements: PlacementScopeRef[];
  /** The similar image's item code. */
  label: string;
}

interface ReuseCase {
  imageId: number;
  selfPlacements: PlacementScopeRef[];
  /** Most similar first. */
  similarHits: SimilarHit[];
  target: ReuseTarget;
  cfg: JudgeConfig;
}

export function precheckReuseImage(reuse: ReuseCase): ReusePrecheckItem {
  const { imageId, selfPlacements, similarHits, target, cfg } = reuse;
  const conflict = findPlacementConflict(selfPlacements, target);
  if (conflict) return { imageId, verdict: "block", reason: conflict };

  // Looks past closer hits outside the store: with X at 0.99 elsewhere and Y at 0.92 in the store,
  // Y blocks at a hard threshold of 0.92.
  const twin = similarHits.find((hit) => hit.similarity >= cfg.hard && isInStore(hit.placements, target));
  if (twin) return { imageId, verdict: "block", reason: `目标店铺内已有高度相似图：${describe(twin)}` };

  // The lower threshold counts, in case hard is set below gray: with hard 0.6 and gray 0.8, a hit
  // of 0.7 outside the store still warns.
  const similar = similarHits.find((hit) => hit.similarity >= Math.min(cfg.hard, cfg.gray));
  if (!similar) return { imageId, verdict: "allow" };
  const finding = similar.similarity >= cfg.hard ? "目标范围内已有相似图" : "目标范围内存在相似图";
  return { imageId, verdict: "warn", reason: `${finding}：${describe(similar)}，请确认非重复后再复用` };
}

/** The two rules that need no vector and that no confirmation lifts: the reason, when one is broken. */
export function findPlacementConflict(placements: PlacementScopeRef[], target: ReuseTarget): string | null {
  if (isInStore(placements, target)) return "该图已用于目标店铺（一店一品，不可重复复用）";
  if (placements.some(({ categoryId }) => categoryId === target.categoryId)) {
    return "该图已用于同品类（跨店铺同品类不复用）";
  }
  return null;
}

function isInStore(placements: PlacementScopeRef[], target: ReuseTarget): boolean {
  return placements.some(({ storeId }) => storeId === target.storeId);
}

function describe({ label, similarity }: SimilarHit): string {
  // Rounds to whole percent, so 0.875 is shown as 88%.
  return `${label}（${Math.round(similarity * 100)}%）`;
}
