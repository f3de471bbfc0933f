import { firstFreeCode } from "@shared/automatic-code";
import type { PixelSize } from "@shared/types";

export function nextCodeSuggestion(used: Iterable<string>): string {
  return firstFreeCode(used) ?? "ZZZ";
}

export function sampleFilename(parts: (string | undefined)[], dropEmptyTail: boolean): string {
  const kept = dropEmptyTail ? parts.slice(0, parts.findLastIndex(Boolean) + 1) : parts;
  return `${kept.map((part) => part || "…").join("_") || "…"}_000001.jpg`;
}

/** Neither is present when both texts are blank. */
export function parseSize(widthText: string, heightText: string): { size?: PixelSize; error?: string } {
  if (!widthText.trim() && !heightText.trim()) return {};
  const size = { width: Number(widthText), height: Number(heightText) };
  const isValid = Object.values(size).every((pixels) => Number.isInteger(pixels) && pixels > 0);
  return isValid ? { size } : { error: "尺寸需为正整数（像素），或留空不设置" };
}
