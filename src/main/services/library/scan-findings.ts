import { stat } from "node:fs/promises";
import { readRegularFile } from "@main/lib/picture-file";
import { MAX_CSV_SIZE_BYTES, MAX_IMAGE_SIZE_BYTES } from "@shared/constants";
import { fileNameOf } from "@shared/filename";
import { decodeSpreadsheetText } from "@shared/spreadsheet-text";
import type {
  ScanFolderResult,
  ScannedCsv,
  ScannedFile,
  ScanTrace,
  SkippedFile,
  SkipReason,
} from "@shared/types";
import { isSupportedImageName } from "./file-kinds";

const MAX_SKIPPED_DETAIL = 50;

export interface ScanOptions {
  /** Also read the CSV files of the first level. */
  collectCsv?: boolean;
  /** Take the first subfolder with images when the first level holds none, and report a trace. */
  firstSubdirFallback?: boolean;
  /** Also takes images that are too large for the library: making them smaller may be the point. */
  anySize?: boolean;
  /** How many of the skipped files are named. */
  maxSkipped?: number;
}

/** "img2" before "img10". */
export const compareNaturally = new Intl.Collator(undefined, { numeric: true }).compare;

/** What one scan has met so far, in however many folders. */
export class ScanFindings {
  readonly images: ScannedFile[] = [];
  readonly csvPaths: string[] = [];
  readonly traces: ScanTrace[] = [];
  /** A subfolder that was not read, and has images. */
  folderWithImages: string | undefined;
  private readonly skipped: SkippedFile[] = [];

  constructor(private readonly options: ScanOptions) {}

  add(file: ScannedFile): void {
    const isTooLarge = !this.options.anySize && file.sizeBytes > MAX_IMAGE_SIZE_BYTES;
    if (!isSupportedImageName(file.filename)) this.skip({ filename: file.relPath, reason: "unsupported" });
    else if (isTooLarge) this.skip({ filename: file.relPath, reason: "oversize" });
    else this.images.push(file);
  }

  skip(file: SkippedFile): void {
    this.skipped.push(file);
  }

  async toResult(): Promise<ScanFolderResult> {
    const { collectCsv, firstSubdirFallback, maxSkipped } = this.options;
    const csvFiles = collectCsv ? await this.readCsvFiles() : [];
    return {
      files: this.images.toSorted((a, b) => compareNaturally(a.relPath, b.relPath)),
      skippedUnsupported: this.skipped.length,
      skippedFiles: this.skipped.slice(0, maxSkipped ?? MAX_SKIPPED_DETAIL),
      csvFiles,
      ...(this.images.length === 0 && { folderWithImages: this.folderWithImages }),
      ...(firstSubdirFallback && this.traces.length > 0 && { trace: mergeTraces(this.traces) }),
    };
  }

  private async readCsvFiles(): Promise<ScannedCsv[]> {
    const files: ScannedCsv[] = [];
    for (const path of this.csvPaths) {
      const file = await readCsvFile(path);
      // In front, because not every skipped file is named.
      if (typeof file === "string") this.skipped.unshift({ filename: fileNameOf(path), reason: file });
      else files.push(file);
    }
    return files;
  }
}

export async function readCsvFile(path: string): Promise<ScannedCsv | SkipReason> {
  try {
    if ((await stat(path)).size > MAX_CSV_SIZE_BYTES) return "oversize";
    return { path, filename: fileNameOf(path), content: decodeSpreadsheetText(await readRegularFile(path)) };
  } catch {
    return "missing";
  }
}

function mergeTraces(traces: ScanTrace[]): ScanTrace {
  const descent = traces.find((trace) => trace.collectedFrom === "subdir");
  return {
    ...(descent ? { collectedFrom: "subdir", subdirName: descent.subdirName } : { collectedFrom: "root" }),
    rootImageCount: traces.reduce((sum, trace) => sum + trace.rootImageCount, 0),
    ignoredSubdirs: [...new Set(traces.flatMap((trace) => trace.ignoredSubdirs))].sort(compareNaturally),
    nestedCsvPaths: [...new Set(traces.flatMap((trace) => trace.nestedCsvPaths))],
  };
}
