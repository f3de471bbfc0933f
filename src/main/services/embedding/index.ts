export type { AssetKind } from "./model-files";
export { EmbeddingService, embeddingService, type VersionedVectors } from "./service";
export {
  forgetOtherSpecVersion,
  getStoredSpecVersion,
  isSameSpace,
  storeSpecVersion,
  type VectorSpace,
} from "./spec-version";
