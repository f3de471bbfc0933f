export type { AssetKind } from "./model-files";
export { EmbeddingService, embeddingService } from "./service";
export {
  forgetOtherSpecVersion,
  getStoredSpecVersion,
  isSameSpace,
  storeSpecVersion,
  type VectorSpace,
} from "./spec-version";
