/*
 * Feeds precheckReuseImage hand-made placements and hits, without a database or vectors, and
 * checks verdict and reason, including values that lie exactly on a threshold.
 */
import { expect, it } from "vitest";
import { type PlacementScopeRef, precheckReuseImage, type SimilarHit } from "./rules";

/**
 * Measured against the target of store 2 and category 5: the first shares the store alone, the
 * second the category alone, and the third neither.
 */
const IN_STORE = { storeId: 2, categoryId: 8 };
const IN_CATEGORY = { storeId: 4, categoryId: 5 };
const ELSEWHERE = { storeId: 3, categoryId: 7 };

const hit = (label: string, similarity: number, ...placements: PlacementScopeRef[]): SimilarHit => ({
  label,
  similarity,
  placements,
});

it.each([
  { name: "an image without placements", self: [], verdict: "allow" },
  { name: "a hit below the gray threshold", hits: [hit("X", 0.799, IN_STORE)], verdict: "allow" },
  {
    name: "any own placement in the store, before all other rules",
    self: [IN_CATEGORY, IN_STORE],
    hits: [hit("X", 0.95, IN_STORE)],
    verdict: "block",
    reason: "该图已用于目标店铺（一店一品，不可重复复用）",
  },
  {
    name: "an own placement in the category",
    self: [IN_CATEGORY],
    verdict: "block",
    reason: "该图已用于同品类（跨店铺同品类不复用）",
  },
  {
    name: "a hit on the hard threshold in the store, behind a higher one outside it",
    hits: [hit("X", 0.99, IN_CATEGORY), hit("Y", 0.92, ELSEWHERE, IN_STORE)],
    verdict: "block",
    reason: "目标店铺内已有高度相似图：Y（92%）",
  },
  {
    name: "a hard hit outside the store, before a gray one inside it",
    hits: [hit("X", 0.95, IN_CATEGORY), hit("Y", 0.9, IN_STORE)],
    verdict: "warn",
    reason: "目标范围内已有相似图：X（95%），请确认非重复后再复用",
  },
  {
    name: "two gray hits",
    hits: [hit("X", 0.875, IN_STORE), hit("Y", 0.85, IN_STORE)],
    verdict: "warn",
    reason: "目标范围内存在相似图：X（88%），请确认非重复后再复用",
  },
  {
    name: "a hit on the gray threshold",
    hits: [hit("X", 0.8, IN_STORE)],
    verdict: "warn",
    reason: "目标范围内存在相似图：X（80%），请确认非重复后再复用",
  },
])("answers $verdict for $name", ({ self = [ELSEWHERE], hits = [], verdict, reason }) => {
  // Cases that name no placements of their own get ELSEWHERE, which breaks no placement rule, so
  // their hits decide.
  const item = precheckReuseImage({
    imageId: 1,
    selfPlacements: self,
    similarHits: hits,
    target: { storeId: 2, categoryId: 5 },
    cfg: { hard: 0.92, gray: 0.8 },
  });

  // toEqual treats an undefined reason like a missing one, so the allowed cases need not name any.
  expect(item).toEqual({ imageId: 1, verdict, reason });
});
