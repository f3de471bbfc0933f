export { registerEmbeddingIpc } from "./ipc";
export { RebuildVectorsTask, rebuildGalleryVectors } from "./rebuild";
export { autoRebuildIfStale, getVectorSpaceStatus } from "./vector-space";
