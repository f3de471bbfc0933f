// How like each other a label's examples are. Each label's sums are kept, so that an example more or less is
// compared with the others, and nothing else is.
import type { TimeSlice } from "@main/lib/time-slice";
import { cosineSimilarity, measurePairs, type PairSums, toBlob } from "@main/services/vector";
import type { Likeness } from "./rules";

/** By image id. */
export type Examples = ReadonlyMap<number, Float32Array>;

interface Known extends PairSums {
  examples: Examples;
}

const NO_PAIRS: Known = { examples: new Map(), sum: 0, sumOfSquares: 0 };
/** With more changes than this, all pairs are measured together. */
const MAX_SINGLE_CHANGES = 64;

const knownByLabelId = new Map<number, Known>();

export async function measureLikeness(
  labelId: number,
  examples: Examples,
  time: TimeSlice,
): Promise<Likeness> {
  const known = knownByLabelId.get(labelId) ?? NO_PAIRS;
  // Comparing the vectors themselves notices a replaced picture or another model without being told.
  const gone = missingFrom(examples, known.examples);
  const added = missingFrom(known.examples, examples);
  const { sum, sumOfSquares } =
    gone.length + added.length > MAX_SINGLE_CHANGES
      ? await measurePairs([...examples.values()])
      : await changeSums(known, gone, added, time);
  knownByLabelId.set(labelId, { examples, sum, sumOfSquares });

  const exampleCount = examples.size;
  const pairCount = (exampleCount * (exampleCount - 1)) / 2;
  const mean = sum / pairCount;
  // Among equally similar examples, rounding can leave the variance just below zero.
  return { exampleCount, mean, sigma: Math.sqrt(Math.max(0, sumOfSquares / pairCount - mean ** 2)) };
}

function missingFrom(present: Examples, examples: Examples): [number, Float32Array][] {
  return [...examples].filter(([imageId, vec]) => {
    const other = present.get(imageId);
    return !other || !toBlob(vec).equals(toBlob(other));
  });
}

async function changeSums(
  { examples, ...sums }: Known,
  gone: [number, Float32Array][],
  added: [number, Float32Array][],
  time: TimeSlice,
): Promise<PairSums> {
  const present = new Map(examples);
  async function count(vec: Float32Array, sign: 1 | -1): Promise<void> {
    for (const other of present.values()) {
      const similarity = cosineSimilarity(vec, other);
      sums.sum += sign * similarity;
      sums.sumOfSquares += sign * similarity ** 2;
    }
    await time.yieldIfSpent();
  }

  for (const [imageId, vec] of gone) {
    present.delete(imageId);
    await count(vec, -1);
  }
  for (const [imageId, vec] of added) {
    await count(vec, 1);
    present.set(imageId, vec);
  }
  return sums;
}
