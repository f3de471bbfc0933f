import type { OutputFormat, RemoveBgBackground, RemoveBgItemResult, RemoveBgTune } from "@shared/types";

/** What the controls hold. Colour and format keep the user's last choice while the background is transparent. */
export interface TuneChoice {
  alphaCutoff: number;
  featherPx: number;
  backgroundKind: RemoveBgBackground["kind"];
  color: string;
  format: OutputFormat;
}

/** One cut-out of the last batch, with what its card shows and its tuner opens with. */
export interface CutoutResult extends RemoveBgItemResult {
  choice: TuneChoice;
  /** A data URL. */
  preview?: string;
}

export const NEUTRAL_CHOICE: TuneChoice = {
  alphaCutoff: 0,
  featherPx: 0,
  backgroundKind: "transparent",
  color: "#ffffff",
  format: "png",
};

export function normalizeTune({
  alphaCutoff,
  featherPx,
  backgroundKind,
  color,
  format,
}: TuneChoice): RemoveBgTune {
  const edges = { alphaCutoff, featherPx, jpgQuality: 90 };
  return backgroundKind === "solid"
    ? { ...edges, background: { kind: "solid", color }, format }
    : { ...edges, background: { kind: "transparent" }, format: "png" };
}

export function describeChoice({ backgroundKind, color, format }: TuneChoice): string {
  return backgroundKind === "solid"
    ? `背景：纯色（${color}）；格式：${format.toUpperCase()}`
    : "背景：透明；格式：PNG（透明背景强制 PNG）";
}
