export { hashService } from "./content-hash";
export {
  computePHash,
  countBits,
  hammingDistance,
  phashFromHex,
  phashSimilarity,
  phashToHex,
} from "./perceptual-hash";
