import type { BatchParams, BatchSummary } from "./batch";
import type { OutputFormat } from "./common";

/** What fills the removed background; `color` is a colour such as "#ffffff". */
export type RemoveBgBackground = { kind: "transparent" } | { kind: "solid"; color: string };

export interface RemoveBgTune {
  /** 0 to 255: mask values below it become fully transparent. */
  alphaCutoff: number;
  /** 0 to 10. */
  featherPx: number;
  background: RemoveBgBackground;
  /** A transparent background is written as "png" whatever this says. */
  format: OutputFormat;
  /** 1 to 100, default 90. */
  jpgQuality?: number;
}

/** Replaces the batch's values for the input with exactly this path. */
export interface RemoveBgOverride extends Partial<Omit<RemoveBgTune, "jpgQuality">> {
  path: string;
}

/** The default file name template is "{name}_cutout". */
export interface RemoveBgParams extends BatchParams, RemoveBgTune {
  /** The first one that matches an input applies. */
  overrides?: RemoveBgOverride[];
}

export interface RemoveBgItemResult {
  /** The input's file name. */
  file: string;
  outputName: string;
  srcPath: string;
  /** The input's position in `paths` from 0. It names the cached mask that re-tuning uses again. */
  maskIndex: number;
}

export interface RemoveBgSummary extends BatchSummary {
  succeeded: number;
  items: RemoveBgItemResult[];
}
