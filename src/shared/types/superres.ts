import type { BatchParams, BatchSummary } from "./batch";
import type { OutputFormat } from "./common";

export type SuperResScale = 2 | 3 | 4;

/** "enhance" also sharpens the enlarged image. */
export type SuperResMode = "upscale" | "enhance";

/** The file name template also knows "{scale}"; its default is "{name}_x{scale}". */
export interface SuperResParams extends BatchParams {
  scale: SuperResScale;
  mode: SuperResMode;
  format: OutputFormat;
  /** 1 to 100, default 90. */
  jpgQuality?: number;
}

export interface SuperResSummary extends BatchSummary {
  succeeded: number;
  /** Inputs above the provider's limit that were scaled down before they were enlarged. */
  downscaled: number;
}
