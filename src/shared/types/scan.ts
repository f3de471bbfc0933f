/** What a scan of a folder, or of dropped paths, found. */
export interface ScanFolderResult {
  /** Sorted by `relPath` in natural order. */
  files: ScannedFile[];
  /** All skipped files, whatever the reason. */
  skippedUnsupported: number;
  /** At most 50 of the skipped files. */
  skippedFiles: SkippedFile[];
  /** Where no image was found: the name of a subfolder that has some. */
  folderWithImages?: string;
  /** Dropped CSV files and those on the folder's first level; gathered only for an import. */
  csvFiles?: ScannedCsv[];
  /** Only when a folder was scanned for an import. */
  trace?: ScanTrace;
}

export interface ScannedFile {
  path: string;
  filename: string;
  /** Relative to the scan root, with "/" separators; the file name for a dropped file. */
  relPath: string;
  sizeBytes: number;
}

/** "missing" is a dropped path that does not exist or cannot be read. */
export type SkipReason = "unsupported" | "oversize" | "missing";

export interface SkippedFile {
  /** Relative to the scan root, with "/" separators; the last segment of a dropped path. */
  filename: string;
  reason: SkipReason;
}

export interface ScannedCsv {
  path: string;
  filename: string;
  /** The whole file as text; the pages parse it. */
  content: string;
}

/** Explains to the user where an import scan took its images from. */
export interface ScanTrace {
  /** "subdir": the first level held no image, so the scan went down into its first subfolder. */
  collectedFrom: "root" | "subdir";
  /** Present with "subdir". */
  subdirName?: string;
  rootImageCount: number;
  /** The subfolders that were not scanned, in natural order; those beginning with "." or "_" are left out. */
  ignoredSubdirs: string[];
  /** CSV files in the subfolder that was used. They are offered, not loaded. */
  nestedCsvPaths: string[];
}
