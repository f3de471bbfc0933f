/** "YYYY-MM-DD HH:MM:SS" in UTC, as SQLite's `datetime('now')` writes it. */
export type DatabaseTime = string;

/** "YYYY-MM-DD HH:MM:SS" on the local clock, as `localNow` gives it. */
export type LocalTime = string;

/** ISO 8601 in UTC, with milliseconds and a trailing "Z". */
export type IsoTime = string;

/** Milliseconds since 1970-01-01 00:00 UTC. */
export type EpochMs = number;

/**
 * A path relative to the library root. It keeps the separators of the machine that wrote it, so
 * readers split it on both "/" and "\".
 */
export type LibraryPath = string;

/** One page of a longer list. */
export interface Page<Item> {
  items: Item[];
  /** Rows of the whole filtered list, independent of paging. */
  total: number;
}

export interface PixelSize {
  width: number;
  height: number;
}

/** The formats in which processed images are written. */
export type OutputFormat = "png" | "jpg";

/** A file that went wrong without stopping its batch. */
export interface FileFailure {
  /** The input's file name. */
  file: string;
  error: string;
}
