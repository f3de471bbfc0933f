/*
 * Checks the block-wise search against exact similarities, and the embedded model against one
 * built from its parts.
 */
import { int, model, node, value } from "@kit/onnx";
import { normalize, randomVector } from "@kit/vectors";
import { expect, it } from "vitest";
import { findAllSimilar, MATRIX_PRODUCT } from "./all-similar";
import { cosineSimilarity } from "./similarity";

async function* inSlices(vectors: Float32Array[]) {
  const entries = [...vectors.entries()];
  while (entries.length > 0) yield new Map(entries.splice(0, 64));
}

// Slices of 64 fill a first block of 1024 candidates and leave 76 for a second; the queries split
// into 1024 and 6. Query 3 has its hits in both candidate blocks, and query 1029 has its own in
// the second block of each side.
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
  // Either similarity serves as a threshold, so a hit exactly on it must count, and the weaker one
  // must drop out at the stronger.
  const [weaker, stronger] = [exact(7), exact(1099)].sort((a, b) => a.similarity - b.similarity);
  const search = async (threshold: number) =>
    [...(await findAllSimilar(queries, inSlices(candidates), threshold, () => {})).entries()].filter(
      ([, hits]) => hits.length > 0,
    );
  const copy = [1029, [{ imageId: 1024, similarity: expect.closeTo(1) }]];

  // Hits keep the candidates' order, 7 before 1099, whichever is more similar.
  expect(await search(weaker!.similarity)).toEqual([[3, [exact(7), exact(1099)]], copy]);
  expect(await search(stronger!.similarity)).toEqual([[3, [stronger]], copy]);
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
