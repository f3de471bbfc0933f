/*
 * Compares the batched search for nearest members with a full sort of each set.
 */
import { randomVector } from "@kit/vectors";
import { expect, it } from "vitest";
import { withMatrixProduct } from "./matrix-product";
import { MemberSearch } from "./nearest-members";
import { cosineSimilarity } from "./similarity";

it("finds the nearest of each set, also where a set lies across two products", async () => {
  const queries = [1, 2, 3].map(randomVector);
  // The 2,203 members fill products of 1,024, 1,024 and 155 columns. The set of 1,500 starts at
  // column 2 and goes on in the second product; that of 700 runs from the second into the third.
  const sizes = [2, 0, 1500, 1, 700];
  const sets = sizes.map((size, set) =>
    Array.from({ length: size }, (_, n) => randomVector(10_000 * (set + 1) + n)),
  );

  const nearest = await withMatrixProduct((multiply) => new MemberSearch(sets, 3, multiply).find(queries));

  for (const [query, vec] of queries.entries()) {
    for (const [set, vectors] of sets.entries()) {
      const similarityTo = (member: Float32Array) => cosineSimilarity(vec, member);
      const expected = vectors.toSorted((a, b) => similarityTo(b) - similarityTo(a)).slice(0, 3);
      expect(nearest.vectorsOf(query, set)).toEqual(expected);
      const mean = expected.reduce((sum, member) => sum + similarityTo(member), 0) / expected.length;
      // An empty set has no mean: both sides divide 0 by 0.
      expect(nearest.meanOf(query, set)).toEqual(expected.length > 0 ? expect.closeTo(mean, 5) : Number.NaN);
    }
  }
});
