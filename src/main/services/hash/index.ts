export { HashService, hashService } from "./content-hash";
export { computePHash, hammingDistance, phashFromHex, phashSimilarity, phashToHex } from "./perceptual-hash";
