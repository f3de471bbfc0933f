// Compares many pictures with many in one pass over the stored vectors. Asking sqlite-vec once for each
// picture would read the whole table every time, and hold the thread while it does.
import { TimeSlice } from "@main/lib/time-slice";
import { cosineSimilarity } from "./similarity";
import type { VectorSearchResult } from "./vector-store";

type Slices = AsyncIterable<Map<number, Float32Array>>;

interface Measured {
  imageId: number;
  vec: Float32Array;
  squaredLength: number;
}

/** Keeps rounding from ruling out a candidate that lies exactly on the threshold. */
const ROUNDING_MARGIN = 1e-9;

/** For each query, by its image id, the most similar candidate; absent when none reaches `minSimilarity`. */
export async function findClosest(
  querySlices: Slices,
  candidateSlices: Slices,
  minSimilarity: number,
): Promise<Map<number, VectorSearchResult>> {
  const queries: Measured[] = [];
  for await (const slice of querySlices) queries.push(...measure(slice));

  const closest = new Map<number, VectorSearchResult>();
  if (queries.length === 0) return closest;

  const time = new TimeSlice();
  for await (const slice of candidateSlices) {
    const candidates = measure(slice);
    for (const query of queries) {
      const hit = findBest(query, candidates, minSimilarity, closest.get(query.imageId));
      if (hit) closest.set(query.imageId, hit);
      await time.yieldIfSpent();
    }
  }
  return closest;
}

function measure(vectors: Map<number, Float32Array>): Measured[] {
  return Array.from(vectors, ([imageId, vec]) => ({
    imageId,
    vec,
    squaredLength: cosineSimilarity(vec, vec),
  }));
}

/** Of equally similar candidates, the first one met stays. */
function findBest(
  query: Measured,
  candidates: Measured[],
  minSimilarity: number,
  bestSoFar: VectorSearchResult | undefined,
): VectorSearchResult | undefined {
  let best = bestSoFar;
  for (const candidate of candidates) {
    if (!canReach(query, candidate, best?.similarity ?? minSimilarity)) continue;
    const similarity = cosineSimilarity(query.vec, candidate.vec);
    const isBetter = best ? similarity > best.similarity : similarity >= minSimilarity;
    if (isBetter) best = { imageId: candidate.imageId, similarity };
  }
  return best;
}

/**
 * a·b = (|a|² + |b|² − |a − b|²) / 2, and the distance only grows with each further value, so unlike
 * pictures are ruled out after a fraction of their values.
 */
function canReach(query: Measured, candidate: Measured, similarity: number): boolean {
  const a = query.vec;
  const b = candidate.vec;
  const limit = query.squaredLength + candidate.squaredLength - 2 * similarity + ROUNDING_MARGIN;
  let squaredDistance = 0;
  // Four at a time, because each addition to the running sum has to wait for the one before it.
  for (let i = 0; i < a.length && squaredDistance <= limit; i += 4) {
    const d0 = (a[i] ?? 0) - (b[i] ?? 0);
    const d1 = (a[i + 1] ?? 0) - (b[i + 1] ?? 0);
    const d2 = (a[i + 2] ?? 0) - (b[i + 2] ?? 0);
    const d3 = (a[i + 3] ?? 0) - (b[i + 3] ?? 0);
    squaredDistance += d0 * d0 + d1 * d1 + (d2 * d2 + d3 * d3);
  }
  return squaredDistance <= limit;
}
