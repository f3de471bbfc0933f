/*
 * Checks the block-wise search against similarities computed one by one. Candidates arrive in
 * slices that are regrouped into blocks, and the sizes put matches into different blocks on both
 * sides. The model's bytes are compared with a readable definition of the same graph.
 */
import { int, model, node, value } from "@kit/onnx";
import { normalize, randomVector, vectorAt } from "@kit/vectors";
import { expect, it } from "vitest";
import { MATRIX_PRODUCT } from "./matrix-product";
import { findMostSimilar } from "./most-similar";
import { cosineSimilarity } from "./similarity";

async function* inSlices(vectors: Float32Array[]) {
  const entries = [...vectors.entries()];
  while (entries.length > 0) yield new Map(entries.splice(0, 64));
}

// 1,100 candidates make blocks of 1,024 and 76, and 1,030 queries blocks of 1,024 and 6. Query 3
// therefore finds 7 in one product and 1099 in another, while query 1029 meets candidate 1024 in
// the last product.
it("finds exactly the pairs that reach the threshold, in every block on either side", async () => {
  const candidates = Array.from({ length: 1100 }, (_, id) => randomVector(id));
  const queries = Array.from({ length: 1030 }, (_, index) => randomVector(5000 + index));
  const blend = (a: number, b: number) => normalize(candidates[a]!.map((x, i) => x + candidates[b]![i]!));
  queries[3] = blend(1099, 7);
  queries[1029] = candidates[1024]!;
  const exact = (imageId: number) => ({
    imageId,
    similarity: cosineSimilarity(queries[3]!, candidates[imageId]!),
  });
  const [weaker, stronger] = [exact(7), exact(1099)].sort((a, b) => a.similarity - b.similarity);
  const search = async (minSimilarity: number) =>
    [...(await findMostSimilar(queries, inSlices(candidates), { minSimilarity, limit: 3 })).entries()].filter(
      ([, { count }]) => count > 0,
    );
  const copy = [1029, { count: 1, closest: [{ imageId: 1024, similarity: expect.closeTo(1) }] }];

  // Each threshold equals a similarity exactly, so it must be inclusive, and a rounded product
  // alone could not decide it.
  expect(await search(weaker!.similarity)).toEqual([[3, { count: 2, closest: [stronger, weaker] }], copy]);
  expect(await search(stronger!.similarity)).toEqual([[3, { count: 1, closest: [stronger] }], copy]);
});

it("lists the closest of a long series, of equal ones the first, and counts them all", async () => {
  // 7 and 1500 share no factor, so each step below 0.98 occurs once: 857 leaves the remainder 1499
  // and 214 leaves 1498.
  const similarities = Array.from({ length: 1500 }, (_, id) => 0.9 + (((7 * id) % 1500) / 1500) * 0.08);
  const series = [...similarities, 0.98, 0.5, 0.98].map(vectorAt);

  const [found] = await findMostSimilar([vectorAt(1)], inSlices(series), { minSimilarity: 0.85, limit: 4 });

  expect(found!.closest.map(({ imageId }) => imageId)).toEqual([1500, 1502, 857, 214]);
  expect(found!.count).toBe(1502);
});

it("multiplies with a model that holds nothing but the product", () => {
  expect(MATRIX_PRODUCT).toEqual(
    model({
      inputs: [value("rows", ["n", "d"]), value("columns", ["m", "d"])],
      outputs: [value("products", ["n", "m"])],
      nodes: [node("Gemm", ["rows", "columns"], ["products"], int("transB", 1))],
    }),
  );
});
