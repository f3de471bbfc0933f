import type { BatchParams, BatchSummary } from "./batch";

/** The default file name template is "{name}". */
export interface CompressParams extends BatchParams {
  /** A larger file is brought to this size: a transparent one as a PNG, any other as a JPEG. */
  thresholdBytes: number;
}

export interface CompressItemResult {
  /** The input's file name. */
  file: string;
  outputName: string;
  /** "failed" is reserved, like `error`: a failed file has no item and stands in the summary's `failed`. */
  status: "kept" | "compressed" | "failed";
  originalBytes: number;
  outputBytes: number;
  /** The share of the input's size that was saved, 0 to 1; only for "compressed". */
  ratio?: number;
  error?: string;
  /** A transparent design that is as small as it gets, and still too large. */
  missesThreshold?: boolean;
}

export interface CompressSummary extends BatchSummary {
  compressed: number;
  kept: number;
  savedBytes: number;
  /** In the order in which the inputs finished. */
  items: CompressItemResult[];
}
