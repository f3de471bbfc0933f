// What the page decides before editing begins, and how large it draws the boards afterwards.

import type { SkippedInfo } from "@renderer/lib/intake/intake";
import type { ConvertSession, ConvertSizePreset, PixelSize } from "@shared/types";

/** A store and a category with their preset size, or neither and a size that was typed. */
export interface TargetChoice {
  storeId: number | null;
  categoryId: number | null;
  /** Null too while it is being looked up. */
  preset: ConvertSizePreset | null;
  /** 0 is a field left empty. */
  custom: PixelSize;
}

export function usesPreset({ storeId, categoryId }: TargetChoice): boolean {
  return storeId !== null && categoryId !== null;
}

/** Why editing cannot begin; null when it can. */
export function startRefusal(choice: TargetChoice, imageCount: number): string | null {
  if (imageCount === 0) return "请先选择图片（可多选）或文件夹，或直接拖入图片";
  if (usesPreset(choice)) return choice.preset ? null : "目标店铺×品类尚未配置尺寸（设置 → 图库 → 图库结构）";
  if (choice.categoryId !== null) return "已选品类，请同时选择店铺";
  if (choice.storeId !== null) return "已选店铺，请同时选择品类";
  return choice.custom.width > 0 && choice.custom.height > 0 ? null : "未选店铺/品类时请填写自定义宽高";
}

export function dropMessage(choice: TargetChoice): string {
  if (!usesPreset(choice)) return `松开导入图片（自定义尺寸 ${formatSize(choice.custom)}）`;
  return `松开导入图片（预设尺寸 ${choice.preset ? formatSize(choice.preset) : "未配置"}）`;
}

export function formatSize({ width, height }: PixelSize): string {
  return `${width}×${height}`;
}

export function loadedMessage({ items, skipped }: ConvertSession): string {
  return `已加载 ${items.length} 张图片${skipped.length > 0 ? `（跳过 ${skipped.length} 张${skippedNoun(skipped)}）` : ""}`;
}

export function skippedAtLoading({ skipped }: ConvertSession): SkippedInfo | null {
  if (skipped.length === 0) return null;
  const detail = skipped.map(({ filename, reason }) => ({ filename, label: reason }));
  return { prefix: "加载时跳过", noun: skippedNoun(skipped), count: skipped.length, detail };
}

function skippedNoun(skipped: ConvertSession["skipped"]): string {
  return skipped.some(({ isTooLarge }) => isTooLarge) ? "无法加载的文件" : "损坏文件";
}

/** Both sides of a card's border together. */
export const CARD_BORDER_PX = 4;
/** Between two boards, and at each side of the grid, as shares of a board's side. */
export const BOARD_GAP = 0.1;
const GRID_MARGIN = 0.25;
const MIN_BOARD_SIDE_PX = 120;

export function boardSide(gridWidthPx: number, cols: number): number {
  const sides = cols + 2 * GRID_MARGIN + BOARD_GAP * (cols - 1);
  return Math.max(MIN_BOARD_SIDE_PX, Math.round((gridWidthPx - CARD_BORDER_PX * cols) / sides));
}
