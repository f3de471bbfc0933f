// A risk data package is a folder or ZIP archive with a "manifest.json", a record file and an image folder.

import type { DatabaseTime, IsoTime } from "./common";
import type { RiskCategory, RiskKind, RiskSource, RiskVerdict } from "./risk";

export interface RiskPackageManifest {
  schema: "gravomi-risk-package";
  /** Its major part must be "1". */
  schemaVersion: string;
  /** The batch id of the producing tool. */
  sourceBatchId: string | null;
  /** Applies to every record that names none. */
  source: RiskSource;
  generatedAt: string;
  generatedBy: { name: string; version?: string };
  /** Relative to the package. */
  recordFile: string;
  recordFormat: "jsonl" | "csv";
  /** Relative to the package; "images" unless the manifest names another folder. */
  imageRoot: string;
  defaults: { category?: RiskCategory; platform?: string } | null;
  /** As the producer declares them. */
  counts: { records?: number; images?: number } | null;
  notes: string | null;
}

/** What an import of the package would do. Nothing is stored for it. */
export interface RiskPackagePreview {
  packagePath: string;
  manifest: RiskPackageManifest;
  summary: RiskPackageSummary;
  /** Those of the package and of every record. */
  issues: RiskPackageIssue[];
  /** Of a long package only the first ones, and later ones that are blocked. */
  records: RiskPackageRecordPreview[];
  /** At least one record is importable, and no issue is an error. */
  canImport: boolean;
}

export interface RiskPackageSummary {
  records: number;
  importable: number;
  blocked: number;
  warnings: number;
  new: number;
  existing: number;
  merged: number;
  /** Records whose image was found. */
  images: number;
  missingImages: number;
  /** Images in the package that no record names. */
  looseImages: number;
}

export type RiskPackageIssueSeverity = "error" | "warning";

export interface RiskPackageIssue {
  severity: RiskPackageIssueSeverity;
  /** Such as "E_MANIFEST_INVALID" or "E_RECORD_PARSE". */
  code: string;
  /** The line of the record file, from 1; null for an issue of the whole package. */
  line: number | null;
  field: string | null;
  value: string | null;
  message: string;
  /** Whether the user must confirm before importing; no issue asks for that so far. */
  requiresConfirmation: boolean;
}

export interface RiskPackageRecordPreview {
  line: number;
  kind: RiskKind;
  verdict: RiskVerdict;
  category: RiskCategory;
  title: string;
  /** The image's path as the record gives it. */
  imageRelative: string | null;
  /** Null when the file is not in the package. */
  imagePath: string | null;
  externalRef: string | null;
  /**
   * "existing": the library has this record. "merged": it has an entry with the same image. "blocked":
   * the record has an error, or contradicts the verdict stored for its source and reference.
   */
  status: "new" | "existing" | "merged" | "blocked";
  /** Each as "{code}: {message}". */
  errors: string[];
  warnings: string[];
}

export interface RiskPackageImportRequest {
  packagePath: string;
}

interface RiskImportCounts {
  batchId: string;
  packagePath: string;
  /** Records read. */
  total: number;
  /** New entries. */
  imported: number;
  /** Records merged into an entry with the same image. */
  merged: number;
  /** Records that the library already had. */
  duplicated: number;
}

export interface RiskPackageImportSummary extends RiskImportCounts {
  /** Negative samples created. */
  negative: number;
  /** New image entries whose image is missing. */
  imagePending: number;
  /** New image entries whose vector could not be computed. */
  embeddingPending: number;
  skipped: { line: number; title: string; reason: string }[];
  warnings: string[];
  /** The start of the import. */
  scannedAt: IsoTime;
}

export interface RiskImportBatch extends RiskImportCounts {
  source: RiskSource;
  importedAt: DatabaseTime;
  rolledBackAt: DatabaseTime | null;
}

export interface RiskPackageExportResult {
  /** The package folder that was written. */
  outputDir: string;
  records: number;
  images: number;
  /** The titles of the image entries that were left out because their picture is gone. */
  omitted: string[];
}
