export { hashService } from "./content-hash";
export {
  computeGroundPHashes,
  computePHash,
  countBits,
  hammingDistance,
  phashFromHex,
  phashSimilarity,
  phashToHex,
} from "./perceptual-hash";
