export { registerEmbeddingIpc } from "./ipc";
export { computePendingVectors, RebuildVectorsTask, rebuildGalleryVectors } from "./rebuild";
export { autoRebuildIfStale, getVectorSpaceStatus } from "./vector-space";
