// How like each other many vectors are. Comparing ten thousand pairwise takes half a minute in JavaScript, but the
// sums over all pairs follow from the sum of the vectors and from that of their outer products.
import { inBatches } from "@main/lib/in-batches";
import { TimeSlice } from "@main/lib/time-slice";
import { EMBEDDING } from "@shared/constants";
import { type Matrix, withMatrixProduct } from "./matrix-product";
import { cosineSimilarity } from "./similarity";

/** Over the similarities of all pairs. */
export interface PairSums {
  sum: number;
  sumOfSquares: number;
}

/** Short enough for sums in single precision; the sums of the blocks are added in double precision. */
const BLOCK_SIZE = 256;

export async function measurePairs(vectors: readonly Float32Array[]): Promise<PairSums> {
  const { dim } = EMBEDDING;
  const total = new Float64Array(dim);
  const outerProducts = new Float64Array(dim * dim);
  // Each vector with itself is no pair.
  const own: PairSums = { sum: 0, sumOfSquares: 0 };

  const time = new TimeSlice();
  await withMatrixProduct(async (multiply) => {
    for (const block of inBatches(vectors, BLOCK_SIZE)) {
      const columns = transpose(block);
      addTo(outerProducts, await multiply(columns, columns));
      for (const vec of block) {
        addTo(total, vec);
        const squaredLength = cosineSimilarity(vec, vec);
        own.sum += squaredLength;
        own.sumOfSquares += squaredLength ** 2;
      }
      await time.yieldIfSpent();
    }
  });
  return {
    sum: (cosineSimilarity(total, total) - own.sum) / 2,
    sumOfSquares: (cosineSimilarity(outerProducts, outerProducts) - own.sumOfSquares) / 2,
  };
}

function transpose(vectors: readonly Float32Array[]): Matrix {
  const { dim } = EMBEDDING;
  const data = new Float32Array(dim * vectors.length);
  for (const [column, vec] of vectors.entries()) {
    for (let row = 0; row < dim; row++) data[row * vectors.length + column] = vec[row] ?? 0;
  }
  return { data, dims: [dim, vectors.length] };
}

function addTo(sums: Float64Array, values: Float32Array): void {
  for (let i = 0; i < sums.length; i++) sums[i] = (sums[i] ?? 0) + (values[i] ?? 0);
}
