export { assertModelFitsHost } from "./host-model";
export type { AssetKind } from "./model-files";
export {
  forgetRebuildProgress,
  readRebuildProgress,
  saveRebuildProgress,
} from "./rebuild-progress";
export { EmbeddingService, embeddingService, type VersionedVectors } from "./service";
export { assertVectorsAgree, getVectorSpaceStatus } from "./space-status";
export {
  admitVectorsOf,
  getStoredSpace,
  getStoredSpecVersion,
  isSameSpace,
  storeSpecVersion,
  type VectorSpace,
  withdrawSpecVersion,
} from "./spec-version";
