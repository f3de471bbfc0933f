import { seededRandom } from "./images";

const DIMENSION = 512;

/** A unit vector whose cosine with `vectorAt(1)` is the given one. */
export function vectorAt(similarity: number): Float32Array {
  const vec = new Float32Array(DIMENSION);
  vec[0] = similarity;
  vec[DIMENSION - 1] = Math.sqrt(1 - similarity ** 2);
  return vec;
}

/** A unit vector that depends on the seed alone; those of different seeds are nearly orthogonal. */
export function randomVector(seed: number): Float32Array {
  const random = seededRandom(seed);
  return normalize(new Float32Array(DIMENSION).map(() => random() - 0.5));
}

export function normalize(vec: Float32Array): Float32Array {
  const length = Math.sqrt(vec.reduce((sum, value) => sum + value * value, 0));
  return vec.map((value) => value / length);
}
