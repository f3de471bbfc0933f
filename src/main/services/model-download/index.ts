export { type DownloadModelFileOptions, type DownloadProgress, downloadModelFile } from "./download";
export { resolveDownloadUrl } from "./rules";
export { tryOutModel } from "./trial";
