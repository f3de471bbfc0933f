export { assertModelFitsHost } from "./host-model";
export type { AssetKind } from "./model-files";
export { EmbeddingService, embeddingService, type VersionedVectors } from "./service";
export {
  forgetOtherSpecVersion,
  getStoredSpace,
  getStoredSpecVersion,
  isSameSpace,
  storeSpecVersion,
  type VectorSpace,
} from "./spec-version";
