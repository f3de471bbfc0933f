// Every similar pair between many pictures and a whole store. A hundred million dot products take a minute
// in JavaScript and well under a second as matrix products, so the inference runtime finds the few pairs
// that come near the threshold, and only those are computed exactly.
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

interface Query {
  vec: Float32Array;
  hits: VectorSearchResult[];
}

type Candidate = [imageId: number, vec: Float32Array];

/**
 * For each of the vectors, the candidates that reach `minSimilarity`, in the order in which they came.
 * `onProgress` hears how many candidates are done, and may throw to end the search.
 */
export async function findAllSimilar(
  vectors: readonly Float32Array[],
  candidateSlices: AsyncIterable<Map<number, Float32Array>>,
  minSimilarity: number,
  onProgress: (candidatesDone: number) => unknown,
): Promise<VectorSearchResult[][]> {
  if (vectors.length === 0) return [];
  const queries = vectors.map((vec): Query => ({ vec, hits: [] }));

  let model: OnnxModel | undefined;
  let done = 0;
  try {
    for await (const candidates of inBlocks(candidateSlices)) {
      model ??= await OnnxModel.load(MATRIX_PRODUCT, {});
      const columns = toMatrix(candidates.map(([, vec]) => vec));
      for (let start = 0; start < queries.length; start += BLOCK_SIZE) {
        const block = queries.slice(start, start + BLOCK_SIZE);
        const products = await model.run({ rows: toMatrix(block.map(({ vec }) => vec)), columns });
        await collectHits(block, candidates, products.data, minSimilarity);
      }
      done += candidates.length;
      await onProgress(done);
    }
  } finally {
    await model?.release();
  }
  return queries.map(({ hits }) => hits);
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

async function collectHits(
  queries: Query[],
  candidates: Candidate[],
  products: Float32Array,
  minSimilarity: number,
): Promise<void> {
  const time = new TimeSlice();
  for (const [row, query] of queries.entries()) {
    addHits(query, candidates, products.subarray(row * candidates.length), minSimilarity);
    if (time.isSpent) await time.yieldIfSpent();
  }
}

function addHits(query: Query, candidates: Candidate[], products: Float32Array, minSimilarity: number): void {
  for (let column = 0; column < candidates.length; column++) {
    const candidate = (products[column] ?? 0) >= minSimilarity - ROUNDING_MARGIN && candidates[column];
    if (!candidate) continue;
    const [imageId, vec] = candidate;
    const similarity = cosineSimilarity(query.vec, vec);
    if (similarity >= minSimilarity) query.hits.push({ imageId, similarity });
  }
}
