// The most similar pictures of a whole store, for many at once. A hundred million dot products take a minute in
// JavaScript and well under a second as matrix products, so the inference runtime finds the pairs that matter,
// and only those are computed exactly.
import { TimeSlice } from "@main/lib/time-slice";
import { OnnxModel } from "@main/services/onnx";
import { EMBEDDING } from "@shared/constants";
import { cosineSimilarity } from "./similarity";
import type { VectorSearchResult } from "./vector-store";

/** An ONNX model of one node and no weights: `products = Gemm(rows, columns, transB = 1)`. */
export const MATRIX_PRODUCT = Buffer.from(
  "CAg6iwEKLgoEcm93cwoHY29sdW1ucxIIcHJvZHVjdHMiBEdlbW0qDQoGdHJhbnNCGAGgAQISBHRpbnlaGAoEcm93cxIQCg4IARIKCgMSAW4KAxIBZFobCgdjb2x1bW5zEhAKDggBEgoKAxIBbQoDEgFkYhwKCHByb2R1Y3RzEhAKDggBEgoKAxIBbgoDEgFtQgIQDQ==",
  "base64",
);

/** Vectors on either side of one product, whose result then takes 4 MB. */
const BLOCK_SIZE = 1024;
/** The runtime adds in single precision, which is off by less than a tenth of this. */
const ROUNDING_MARGIN = 1e-3;

type Candidate = [imageId: number, vec: Float32Array];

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

  let model: OnnxModel | undefined;
  let done = 0;
  try {
    for await (const candidates of inBlocks(candidateSlices)) {
      model ??= await OnnxModel.load(MATRIX_PRODUCT, {});
      const columns = toMatrix(candidates.map(([, vec]) => vec));
      for (let start = 0; start < queries.length; start += BLOCK_SIZE) {
        const block = queries.slice(start, start + BLOCK_SIZE);
        const products = await model.run({ rows: toMatrix(block.map(({ vec }) => vec)), columns });
        await compareExactly(block, candidates, products.data);
      }
      done += candidates.length;
      await onProgress?.(done);
    }
  } finally {
    await model?.release();
  }
  return queries.map((query) => query.likenesses());
}

async function* inBlocks(slices: AsyncIterable<Map<number, Float32Array>>): AsyncIterable<Candidate[]> {
  const waiting: Candidate[] = [];
  for await (const slice of slices) {
    waiting.push(...slice);
    if (waiting.length >= BLOCK_SIZE) yield waiting.splice(0);
  }
  if (waiting.length > 0) yield waiting;
}

function toMatrix(vectors: Float32Array[]) {
  const data = new Float32Array(vectors.length * EMBEDDING.dim);
  for (const [row, vec] of vectors.entries()) data.set(vec.subarray(0, EMBEDDING.dim), row * EMBEDDING.dim);
  return { data, dims: [vectors.length, EMBEDDING.dim] };
}

async function compareExactly(
  queries: Query[],
  candidates: Candidate[],
  products: Float32Array,
): Promise<void> {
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
  compareAll(candidates: Candidate[], products: Float32Array): void {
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

  private compare([imageId, vec]: Candidate, product: number): void {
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
