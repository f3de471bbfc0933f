export { sha256File, verifyChecksum } from "./checksum";
export { type DownloadModelFileOptions, type DownloadProgress, downloadModelFile } from "./download";
export { assertWithinSizeLimit, modelError, resolveDownloadUrl } from "./rules";
export { tryOutModel } from "./trial";
