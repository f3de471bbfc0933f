import type { ImageListItem } from "@shared/types";

/** Tells the page of a write: what a grid now shows differently for these images, or null if they are gone. */
export type OnImagesChanged = (ids: number[], change: Partial<ImageListItem> | null) => void;

export const TRASH_HINT = "（可在「实用工具 → 回收站」找回文件）";
