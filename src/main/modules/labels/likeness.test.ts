/*
 * Holds the sums that `measureLikeness` carries over against a count made from scratch. One call
 * teaches a label four examples, the next hands it a changed set, and its answer must match the
 * mean and deviation over all pairs of that set. Both calls need the same label id, since the sums
 * are kept under it.
 */
import { normalize, randomVector } from "@kit/vectors";
import { TimeSlice } from "@main/lib/time-slice";
import { cosineSimilarity } from "@main/services/vector";
import { expect, it } from "vitest";
import { type Examples, measureLikeness } from "./likeness";

it.each([
  ["stay the same", [1, 2, 3, 4]],
  ["get two more", [1, 2, 3, 4, 5, 6]],
  ["lose one and get another", [1, 3, 4, 5]],
  ["have one picture replaced", [1, 9, 3, 4]],
  ["become many", Array.from({ length: 300 }, (_, seed) => seed)],
])("follows the examples when they %s", async (_, seeds) => {
  const labelId = seeds.length;
  await measureLikeness(labelId, examplesOf([1, 2, 3, 4]), new TimeSlice());

  // Places serve as image ids, so 1, 3, 4, 5 after 1, 2, 3, 4 replaces three vectors. The 300
  // seeds make 4 + 300 changes, above the limit of 64, and have all pairs measured together.
  const examples = examplesOf(seeds);
  const { exampleCount, mean, sigma } = await measureLikeness(labelId, examples, new TimeSlice());

  const similarities = pairsOf([...examples.values()]).map(([a, b]) => cosineSimilarity(a, b));
  const expectedMean = average(similarities);
  expect([exampleCount, mean, sigma]).toEqual([
    seeds.length,
    expect.closeTo(expectedMean, 7),
    expect.closeTo(Math.sqrt(average(similarities.map((similarity) => (similarity - expectedMean) ** 2))), 6),
  ]);
});

/** By place; alike, as a label's examples are. */
function examplesOf(seeds: number[]): Examples {
  const common = randomVector(1000);
  return new Map(
    seeds.map((seed, place) => [place, normalize(randomVector(seed).map((x, i) => x + common[i]!))]),
  );
}

/**
 * Pairs each vector with those before it: four vectors give 6 pairs, none twice.
 */
function pairsOf(vectors: Float32Array[]): [Float32Array, Float32Array][] {
  return vectors.flatMap((a, index) =>
    vectors.slice(0, index).map((b): [Float32Array, Float32Array] => [a, b]),
  );
}

function average(values: number[]): number {
  return values.reduce((sum, value) => sum + value) / values.length;
}
