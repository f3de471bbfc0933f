import type { FileFailure } from "./common";
import type { ImageMeta } from "./image";

export interface ImportParams extends ImportOrder {
  /** The pictures on its first level are imported. */
  folder: string;
}

export interface ImportFilesParams extends ImportOrder {
  filePaths: string[];
}

export interface ImportOrder {
  storeId: number;
  categoryId: number;
  groupId: number;
  /** Keyed by the source file's name without its extension. */
  metaMap?: Record<string, ImageMeta>;
  /**
   * Reads each file name as an item code and puts the file into that slot, replacing the image there.
   * The target and `metaMap` are then not used.
   */
  batchReplace?: boolean;
}

export interface ImportSummary {
  /** Image files that were to be imported. */
  total: number;
  imported: number;
  /** How many of the imported ones had lost their file. They stay in their own group. */
  broughtBack?: number;
  replaced: number;
  /** Files whose content is already archived, or whose target path or row was already taken. */
  skippedDuplicate: number;
  /** Files whose aspect ratio does not match the category's size preset; each is also in `failed`. */
  skippedRatio: number;
  /** Files that a cancellation during the copying left untouched. The task ends as finished all the same. */
  cancelled?: number;
  vectorOk: number;
  vectorPending: number;
  /** Images archived without a thumbnail; the inventory repairs them. */
  thumbFailed?: number;
  /** Includes files that were archived but whose embedding failed. */
  failed: FileFailure[];
  /** Archive names of the images archived or replaced, in order. */
  importedNames: string[];
}

/** The outcome of copying loose or dropped files into a fresh staging folder. */
export interface StageResult {
  stageDir: string;
  staged: StagedFile[];
  skipped: UnstagedFile[];
}

export interface StagedFile {
  /** The name in the staging folder: a repeated one gets "_1", "_2" and so on. */
  filename: string;
  sizeBytes: number;
}

export interface UnstagedFile {
  filename: string;
  /** 0 when the file could not be read. */
  sizeBytes: number;
  /** In the words shown to the user. */
  reason: string;
}
