// How like each other a label's examples are. Two thousand examples make two million pairs, about a second
// of work, and every click on an image asks for suggestions. So each label's sums are kept between calls.

import { isDeepStrictEqual } from "node:util";
import type { TimeSlice } from "@main/lib/time-slice";
import { cosineSimilarity } from "@main/services/vector";
import type { Likeness } from "./rules";

/** Over the similarities of all pairs among `examples`. */
interface PairSums {
  examples: Float32Array[];
  sum: number;
  sumOfSquares: number;
}

const NO_PAIRS: PairSums = { examples: [], sum: 0, sumOfSquares: 0 };

const sumsByLabelId = new Map<number, PairSums>();

export async function measureLikeness(
  labelId: number,
  examples: Float32Array[],
  time: TimeSlice,
): Promise<Likeness> {
  const known = findKnownSums(labelId, examples);
  let { sum, sumOfSquares } = known;
  for (const [index, vec] of examples.entries()) {
    if (index < known.examples.length) continue;
    for (const earlier of examples.slice(0, index)) {
      const similarity = cosineSimilarity(vec, earlier);
      sum += similarity;
      sumOfSquares += similarity ** 2;
    }
    await time.yieldIfSpent();
  }
  sumsByLabelId.set(labelId, { examples, sum, sumOfSquares });

  const exampleCount = examples.length;
  const pairCount = (exampleCount * (exampleCount - 1)) / 2;
  const mean = sum / pairCount;
  // Among equally similar examples, rounding can leave the variance just below zero.
  return { exampleCount, mean, sigma: Math.sqrt(Math.max(0, sumOfSquares / pairCount - mean ** 2)) };
}

/**
 * The sums hold while the examples begin with the same vectors, as they do after one has been added.
 * Comparing the vectors themselves notices a replaced picture or another model without being told.
 */
function findKnownSums(labelId: number, examples: Float32Array[]): PairSums {
  const known = sumsByLabelId.get(labelId) ?? NO_PAIRS;
  return isDeepStrictEqual(known.examples, examples.slice(0, known.examples.length)) ? known : NO_PAIRS;
}
