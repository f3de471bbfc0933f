import { expect, it } from "vitest";
import { cosineSimilarity } from "./rules";

it.each([
  { a: [0.6, 0.8], b: [0.6, 0.8], similarity: 1 },
  { a: [0.6, 0.8], b: [0.8, -0.6], similarity: 0 },
  { a: [0.6, 0.8], b: [-0.6, -0.8], similarity: -1 },
  { a: [1, 0, 0], b: [1], similarity: 1 },
  { a: [], b: [1], similarity: 0 },
])("$a and $b have the similarity $similarity", ({ a, b, similarity }) => {
  expect(cosineSimilarity(Float32Array.from(a), Float32Array.from(b))).toBeCloseTo(similarity, 6);
});
