// The rules for stored paths and the one way out of the archive. Nothing here reads a setting, so the
// database service can import this file where it cannot import the library service.

export { isSafeLibraryRelPath, resolveLibraryFile, splitLibraryPath } from "./paths";
export { TRASH_ROOT, trashBucketName } from "./trash/buckets";
export {
  moveLibraryFileToTrash,
  type TrashResult,
  takeOutOfTrash,
} from "./trash/move";
