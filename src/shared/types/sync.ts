// The inventory, which reconciles the library folder with the database.

import type { ParsedName } from "./archive";
import type { IsoTime, LibraryPath } from "./common";

export interface SyncReport {
  /** How many images have a row. */
  archivedCount: number;
  missing: SyncMissingItem[];
  unregistered: SyncUnregisteredItem[];
  moved: SyncMovedItem[];
  copies: SyncCopyItem[];
  /** Files without a row whose names are no item codes. They are reported but never registered. */
  nonStandard: LibraryPath[];
  /** Images whose files cannot be opened any more. */
  damaged: LibraryPath[];
  /** Images whose files were edited in the folder. This scan has taken the new pictures over. */
  editedCount: number;
  /** Pending vectors that this scan computed. */
  vectorBackfilled: number;
  /** Why the others have to wait; null when the model works. */
  vectorFailure: string | null;
  thumbsRepaired: number;
  scannedAt: IsoTime;
}

/** An image whose file is nowhere in the library. */
export interface SyncMissingItem {
  imageId: number;
  name: string;
  filePath: LibraryPath;
}

/** A file without a row whose name is an item code. */
export interface SyncUnregisteredItem {
  relPath: LibraryPath;
  filename: string;
  sizeBytes: number;
  parsed: ParsedName;
}

/** A file without a row that holds the same picture as an archived image. */
export interface SyncCopyItem {
  relPath: LibraryPath;
  /** The image's item code. */
  name: string;
}

/** An image whose file has another place or name now, where it may stand in for another image's file. */
export interface SyncMovedItem {
  imageId: number;
  name: string;
  oldRelPath: LibraryPath;
  newRelPath: LibraryPath;
}

/** What the user chose to do about a report. */
export interface SyncResolutions {
  /** Image ids whose rows are to be removed. */
  removeMissing: number[];
  registerUnregistered: LibraryPath[];
  /** Image ids that are to take their new path from the last report. */
  updateMoved: number[];
  trashCopies?: LibraryPath[];
}

export interface SyncApplySummary {
  removed: number;
  registered: number;
  updated: number;
  /** Copies that are in the trash now. */
  trashed: number;
  /** Files registered under another name (both without extension), mostly because theirs was taken. */
  renamed: { from: string; to: string }[];
  failed: { item: LibraryPath; error: string }[];
}

/** The light check at start: are the library root and its category folders there? */
export interface SyncStartupResult {
  /** Also true while no library root is configured. */
  ok: boolean;
  /** One line for the user per problem. */
  anomalies: string[];
}
