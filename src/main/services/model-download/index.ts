export { type DownloadModelFileOptions, type DownloadProgress, downloadModelFile } from "./download";
export { findChosenModel, modelFolder, purgeUnfinishedDownloads } from "./folders";
export { resolveDownloadUrl } from "./rules";
export { announceDownload, endOfDownload, runningDownloads } from "./running";
export { tryOutModel } from "./trial";
