// What a processing page holds after it has taken in images: the list, and a note of what was left out.

import type { ScanFolderResult, SkipReason } from "@shared/types";

export interface PreviewItem {
  /** Absolute, and unique within a list. */
  path: string;
  filename: string;
  sizeBytes: number;
  /** Relative to the scanned folder, with "/" separators. */
  relPath?: string;
}

export interface SkippedInfo {
  /** Stands before the count, such as "拖入跳过". */
  prefix: string;
  /** May exceed the number of details. */
  count: number;
  detail: SkippedDetailItem[];
  /** Stands after the count in place of "不支持/超限文件". */
  noun?: string;
}

interface SkippedDetailItem {
  filename: string;
  label: string;
}

const REASON_LABELS: Record<SkipReason, string> = {
  unsupported: "格式不支持",
  oversize: "超过大小上限",
  missing: "不存在或不可读",
};

export function mergePreviewItems<T extends { path: string }>(prev: T[], added: T[]): T[] {
  const merged = [...prev];
  const paths = new Set(prev.map((item) => item.path));
  for (const item of added) {
    if (!paths.has(item.path)) merged.push(item);
    paths.add(item.path);
  }
  return merged;
}

export function skippedInfoFrom(
  prefix: string,
  { skippedUnsupported, skippedFiles }: Pick<ScanFolderResult, "skippedUnsupported" | "skippedFiles">,
): SkippedInfo | null {
  if (skippedUnsupported <= 0) return null;
  const detail = skippedFiles.map(({ filename, reason }) => ({ filename, label: REASON_LABELS[reason] }));
  return { prefix, count: skippedUnsupported, detail };
}

export function mergeSkippedInfo(prev: SkippedInfo | null, added: SkippedInfo | null): SkippedInfo | null {
  if (!prev || !added) return prev ?? added;
  return {
    prefix: "累计跳过",
    count: prev.count + added.count,
    detail: [...prev.detail, ...added.detail],
    noun: prev.noun ?? added.noun,
  };
}
