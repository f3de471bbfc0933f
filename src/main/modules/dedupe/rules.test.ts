/*
 * Pins down the thresholds and tie-breaks by which pictures count as the same design. The verdict
 * cases share one configuration and one target, and sit on or just beside the thresholds; the
 * clustering cases replace real vectors with a small table of similarities.
 */
import { expect, it } from "vitest";
import {
  clusterSelfDuplicates,
  cosineSimilarity,
  groupVerdict,
  judge,
  judgeGallery,
  judgeGalleryPlacements,
} from "./rules";

const CONFIG = { hard: 0.92, gray: 0.8 };
const TARGET = { storeId: 1, categoryId: 2 };

// Vectors of unequal length are compared as well, and an empty one must give 0 rather than NaN.
it.each([
  { a: [0.6, 0.8], b: [0.6, 0.8], similarity: 1 },
  { a: [0.6, 0.8], b: [0.8, -0.6], similarity: 0 },
  { a: [0.6, 0.8], b: [-0.6, -0.8], similarity: -1 },
  { a: [1, 0, 0], b: [1], similarity: 1 },
  { a: [], b: [1], similarity: 0 },
])("$a and $b have the similarity $similarity", ({ a, b, similarity }) => {
  expect(cosineSimilarity(Float32Array.from(a), Float32Array.from(b))).toBeCloseTo(similarity, 6);
});

it.each([
  { similarity: 0.92, here: "block", elsewhere: "review" },
  { similarity: 0.8, here: "review", elsewhere: "review" },
  { similarity: 0.79, here: "pass", elsewhere: "pass" },
])(
  "a hit at $similarity is $here in the target store and $elsewhere elsewhere",
  ({ similarity, here, elsewhere }) => {
    // The target store, 1, comes second in the list, so a placement anywhere in it has to count.
    expect(judgeGalleryPlacements(similarity, [5, 1], TARGET, CONFIG)).toBe(here);
    expect(judgeGallery(similarity, 5, TARGET, CONFIG)).toBe(elsewhere);
  },
);

// At or above `hard` only a shared store or category matters, so 0.94 without either passes while
// 0.8 is still up for review.
it.each([
  { similarity: 0.92, storeId: 1, categoryId: 99, verdict: "block" },
  { similarity: 0.93, storeId: 99, categoryId: 2, verdict: "block" },
  { similarity: 0.94, storeId: 7, categoryId: 8, verdict: "pass" },
  { similarity: 0.8, storeId: 7, categoryId: 8, verdict: "review" },
  { similarity: 0.5, storeId: 1, categoryId: 2, verdict: "pass" },
])(
  "a usage in store $storeId, category $categoryId at $similarity is $verdict",
  ({ similarity, verdict, ...usage }) => {
    expect(judge(similarity, [usage], TARGET, CONFIG)).toBe(verdict);
  },
);

it("takes the strictest verdict", () => {
  const lists = [[], ["pass", "review"], ["review", "block", "pass"]] as const;
  expect(lists.map(groupVerdict)).toEqual(["pass", "review", "block"]);
});

// Keys read anchor-item, and pairs that are not listed get 0.1, below the threshold. In the chain
// case item 2 is compared with anchor 0 but not with member 1, so it founds a cluster of its own,
// which is dropped for having one member. In the last case 0 and 1 are both anchors, and the
// second 0.9 does not displace the first.
it.each<[string, Record<string, number>, number[][]]>([
  [
    "two pairs, one on the threshold",
    { "0-2": 0.8, "1-3": 0.95 },
    [
      [0, 2],
      [1, 3],
    ],
  ],
  ["no chain through a member", { "0-1": 0.9, "1-2": 0.9 }, [[0, 1]]],
  ["the closer of two anchors", { "0-2": 0.85, "1-2": 0.95 }, [[1, 2]]],
  ["the earlier of two equal anchors", { "0-2": 0.9, "1-2": 0.9 }, [[0, 2]]],
])("clusters %s", async (_, pairs, clusters) => {
  expect(await clusterSelfDuplicates((item, anchor) => pairs[`${anchor}-${item}`] ?? 0.1, 4, 0.8)).toEqual(
    clusters,
  );
});
