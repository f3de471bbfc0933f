// The most similar pictures of a whole store, for many at once. Matrix products find the pairs that matter, and
// only those are computed exactly.
import { inBatches } from "@main/lib/in-batches";
import { TimeSlice } from "@main/lib/time-slice";
import {
  BLOCK_SIZE,
  type Entry,
  inBlocks,
  ROUNDING_MARGIN,
  toMatrix,
  withMatrixProduct,
} from "./matrix-product";
import { cosineSimilarity } from "./similarity";
import type { VectorSearchResult } from "./vector-store";

interface SearchOptions {
  minSimilarity: number;
  /** How many candidates to name for each vector. */
  limit: number;
  /** Hears how many candidates are done, and may throw to end the search. */
  onProgress?: (candidatesDone: number) => unknown;
}

/** What one picture resembles. In a series of thousands that look alike, only the closest can be listed. */
export interface Likenesses {
  /** Most similar first; of equally similar ones, the first that came. */
  closest: VectorSearchResult[];
  /** How many reach the least similarity, listed or not. */
  count: number;
}

/** The candidates that each of the vectors resembles. */
export async function findMostSimilar(
  vectors: readonly Float32Array[],
  candidateSlices: AsyncIterable<Map<number, Float32Array>>,
  { minSimilarity, limit, onProgress }: SearchOptions,
): Promise<Likenesses[]> {
  if (vectors.length === 0) return [];
  const queries = vectors.map((vec) => new Query(vec, minSimilarity, limit));

  const blocks = inBatches(queries, BLOCK_SIZE).map((block) => ({
    block,
    rows: toMatrix(block.map(({ vec }) => vec)),
  }));

  let done = 0;
  await withMatrixProduct(async (multiply) => {
    for await (const candidates of inBlocks(candidateSlices)) {
      const columns = toMatrix(candidates.map(([, vec]) => vec));
      for (const { block, rows } of blocks)
        await compareExactly(block, candidates, await multiply(rows, columns));
      done += candidates.length;
      await onProgress?.(done);
    }
  });
  return queries.map((query) => query.likenesses());
}

async function compareExactly(queries: Query[], candidates: Entry[], products: Float32Array): Promise<void> {
  const time = new TimeSlice();
  for (const [row, query] of queries.entries()) {
    query.compareAll(candidates, products.subarray(row * candidates.length));
    if (time.isSpent) await time.yieldIfSpent();
  }
}

class Query {
  private count = 0;
  /** Up to twice as many as wanted, so that they are seldom sorted. */
  private closest: VectorSearchResult[] = [];
  /** What a candidate must exceed to be listed. */
  private leastListed = Number.NEGATIVE_INFINITY;

  constructor(
    readonly vec: Float32Array,
    private readonly minSimilarity: number,
    private readonly limit: number,
  ) {}

  /** The products are the similarities but for rounding. */
  compareAll(candidates: Entry[], products: Float32Array): void {
    const lowest = this.minSimilarity - ROUNDING_MARGIN;
    for (let column = 0; column < candidates.length; column++) {
      const product = products[column] ?? 0;
      const candidate = product >= lowest && candidates[column];
      if (candidate) this.compare(candidate, product);
    }
  }

  likenesses(): Likenesses {
    this.dropDistantOnes();
    return { closest: this.closest, count: this.count };
  }

  private compare([imageId, vec]: Entry, product: number): void {
    const isCertain = product > this.minSimilarity + ROUNDING_MARGIN;
    if (isCertain && product < this.leastListed - ROUNDING_MARGIN) {
      this.count++;
      return;
    }
    const similarity = cosineSimilarity(this.vec, vec);
    if (similarity < this.minSimilarity) return;
    this.count++;
    if (similarity <= this.leastListed) return;
    this.closest.push({ imageId, similarity });
    if (this.closest.length >= 2 * this.limit) this.dropDistantOnes();
  }

  private dropDistantOnes(): void {
    this.closest = this.closest.sort((a, b) => b.similarity - a.similarity).slice(0, this.limit);
    if (this.closest.length === this.limit) this.leastListed = this.closest.at(-1)?.similarity ?? 0;
  }
}
