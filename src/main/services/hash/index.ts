export { hashService } from "./content-hash";
export {
  computeGroundPHash,
  computePHash,
  countBits,
  hammingDistance,
  phashFromHex,
  phashSimilarity,
  phashToHex,
} from "./perceptual-hash";
