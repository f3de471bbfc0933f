import type { ImportSummary } from "@shared/types";

const RATIO_TOLERANCE = 0.02;

export interface Size {
  width: number;
  height: number;
}

export function emptySummary(): ImportSummary {
  return {
    total: 0,
    imported: 0,
    replaced: 0,
    skippedDuplicate: 0,
    skippedRatio: 0,
    vectorOk: 0,
    vectorPending: 0,
    thumbFailed: 0,
    failed: [],
    importedNames: [],
  };
}

/** An image of unknown size passes. */
export function ratioMatches(width: number, height: number, preset: Size): boolean {
  if (width <= 0 || height <= 0) return true;
  const presetRatio = preset.width / preset.height;
  return Math.abs(width / height - presetRatio) / presetRatio <= RATIO_TOLERANCE;
}

export function ratioErrorText(width: number, height: number, preset: Size): string {
  const ratio = (width / height).toFixed(3);
  const presetRatio = (preset.width / preset.height).toFixed(3);
  return (
    `宽高比不符：图片 ${width}×${height}（比例 ${ratio}），` +
    `品类预设 ${preset.width}×${preset.height}（比例 ${presetRatio}，允差 2%）；` +
    "若为含出血的交付图，请裁到成品尺寸后再导入"
  );
}

/** For a scanned image, which always has an extension: unlike `path.parse`, this finds the one of ".png". */
export function splitFilename(filename: string): { baseName: string; extension: string } {
  const dot = filename.lastIndexOf(".");
  return { baseName: filename.slice(0, dot), extension: filename.slice(dot).toLowerCase() };
}
