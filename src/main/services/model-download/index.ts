export { type DownloadModelFileOptions, type DownloadProgress, downloadModelFile } from "./download";
export { findChosenModel, modelFolder, purgeUnfinishedDownloads } from "./folders";
export { resolveDownloadUrl } from "./rules";
export { tryOutModel } from "./trial";
