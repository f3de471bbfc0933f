/*
 * Compares `findClosest`, which skips hopeless candidates early, with a plain comparison of every
 * pair.
 */
import { randomVector, vectorAt } from "@kit/vectors";
import { expect, it } from "vitest";
import { findClosest } from "./closest";
import { cosineSimilarity } from "./similarity";

type Entry = [imageId: number, vec: Float32Array];

/**
 * Slices of seven make the best hit so far carry over from one slice to the next.
 */
async function* inSlices(entries: Entry[]) {
  for (let start = 0; start < entries.length; start += 7) yield new Map(entries.slice(start, start + 7));
}

const entries = (firstId: number, count: number, scale: number): Entry[] =>
  Array.from({ length: count }, (_, n) => [firstId + n, randomVector(firstId + n).map((x) => x * scale)]);

it.each([
  { minSimilarity: 0, scale: 1 },
  { minSimilarity: 0.11, scale: 1 },
  { minSimilarity: 0.16, scale: 1.5 },
])("equals the full comparison from $minSimilarity at length $scale", async ({ minSimilarity, scale }) => {
  const queries = entries(1, 20, 1);
  const candidates = entries(100, 100, scale);
  const expected = queries.flatMap(([queryId, query]) =>
    candidates
      .map(([imageId, vec]) => ({ imageId, similarity: cosineSimilarity(query, vec) }))
      .filter(({ similarity }) => similarity >= minSimilarity)
      .sort((a, b) => b.similarity - a.similarity)
      .slice(0, 1)
      .map((best) => [queryId, best] as const),
  );

  // Guards against thresholds so high that two nearly empty maps would agree.
  expect(expected.length).toBeGreaterThan(3);
  expect(await findClosest(inSlices(queries), inSlices(candidates), minSimilarity)).toEqual(
    new Map(expected),
  );
});

// With no best yet, 0.75 passes as equal to the threshold. The second twin would have to exceed
// 0.75, so image 8 stays.
it("takes a candidate exactly on the threshold, and the first of two equal ones", async () => {
  const twins = [8, 9].map((imageId): Entry => [imageId, vectorAt(0.75)]);

  const closest = await findClosest(inSlices([[1, vectorAt(1)]]), inSlices(twins), 0.75);

  expect(closest.get(1)).toEqual({ imageId: 8, similarity: 0.75 });
});
