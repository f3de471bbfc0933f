import type { IsoTime, LibraryPath } from "./common";

/** Why a file went to the trash: its image was deleted, or a new file took its place. */
export type TrashKind = "delete" | "replace";

export interface TrashListQuery {
  kind?: TrashKind;
  offset?: number;
  /** Default 200, at most 500. */
  limit?: number;
}

export interface TrashEntry {
  /** "_trash/{bucket}/{filename}"; restore and purge take it back unchanged. */
  id: string;
  kind: TrashKind;
  /** The folder's name, such as "delete-20261106". */
  bucket: string;
  /** The bucket's "YYYY-MM-DD", or "历史批次" for an older bucket without a date. */
  date: string;
  filename: string;
  sizeBytes: number;
  mtime: IsoTime;
  /** When it was deleted or replaced. Null without a readable sidecar. */
  trashedAt: IsoTime | null;
  /** Null without a readable sidecar. */
  originalRelPath: LibraryPath | null;
}

export interface TrashListResult {
  /** Newest deletion first. */
  entries: TrashEntry[];
  /** Count and size of all entries of the requested kind, independent of paging. */
  total: number;
  totalBytes: number;
  hasMore: boolean;
}

export interface TrashOperationFailure {
  /** The entry id as it was received. */
  id: string;
  error: string;
}

export interface TrashRestoreResult {
  restored: number;
  failed: TrashOperationFailure[];
  /** A restore writes no row: a file named by an item code reappears once the inventory registers it. */
  needsRescan: boolean;
  /** Restored files whose names are no item codes; the user has to rename and import them. */
  needsManualImport: LibraryPath[];
  restoredPaths: LibraryPath[];
}

export interface TrashPurgeResult {
  deleted: number;
  failed: TrashOperationFailure[];
}
