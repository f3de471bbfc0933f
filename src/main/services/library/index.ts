export { isCsvName, isSupportedImageName } from "./file-kinds";
export { LibraryNotConfiguredError, LibraryService, libraryService } from "./library-service";
export { entryAt, moveWithoutOverwrite } from "./move";
export * from "./path-safety";
export { MAX_SKIPPED_DETAIL, type ScanOptions } from "./scan-findings";
export { resolveTrashEntry } from "./trash/entries";
export { listTrash } from "./trash/list";
export { purgeTrashEntries, type TrashPurgeHooks } from "./trash/purge";
export { RESTORE_FALLBACK_DIR, restoreTrashEntries } from "./trash/restore";
