export { countDesignsAt } from "./designs-at";
export { isSkippedName, isSupportedImageName } from "./file-kinds";
export { libraryService } from "./library-service";
export { entryAt, makeFolder, moveWithoutOverwrite, removeQuietly } from "./move";
export { closeLibrary, openLibrary, openLibraryAnyway } from "./other-computers";
export { ownLibraryFile } from "./own-folder";
export * from "./path-safety";
export { joinStoredPath, modernPath, pathKey, toStoredPath } from "./paths";
export { assertOwnPicture, codePathOf, placeForNewPicture } from "./renamed-files";
export {
  assertRootExists,
  isRootPresent,
  markChosenRoot,
  rootAnswers,
  rootAnswersSoon,
} from "./root-presence";
export { clearIncomingFolder, sweepLeftovers, withIncomingFolder } from "./temporary-files";
export { readBuckets } from "./trash/entries";
export { listTrash } from "./trash/list";
export { purgeTrashEntries } from "./trash/purge";
export { RESTORE_FALLBACK_DIR, restoreTrashEntries, type TrashedDesign } from "./trash/restore";
