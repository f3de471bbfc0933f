export { registerEmbeddingIpc } from "./ipc";
export { type RebuildVectorsResult, RebuildVectorsTask, rebuildGalleryVectors } from "./rebuild";
export { autoRebuildIfStale, getVectorSpaceStatus } from "./vector-space";
