export { registerEmbeddingIpc } from "./ipc";
export { computePendingVectors, RebuildVectorsTask, rebuildGalleryVectors } from "./rebuild";
export { autoRebuildIfStale, resumeRebuild } from "./vector-space";
