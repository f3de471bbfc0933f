export {
  type Composition,
  compositionDistance,
  compositionFromText,
  compositionToText,
  computeCompositions,
} from "./composition";
export { hashService } from "./content-hash";
export {
  computePHash,
  computeVisiblePHash,
  countBits,
  HASH_BITS,
  hammingDistance,
  phashFromHex,
  phashSimilarity,
  phashToHex,
} from "./perceptual-hash";
