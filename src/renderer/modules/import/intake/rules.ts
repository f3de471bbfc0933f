import { fileNameOf } from "@shared/filename";
import type { ScanTrace } from "@shared/types";
import type { MissingLevel } from "../gallery-below";
import type { MatchStats } from "../review/rules";

export interface ResultBarModel {
  tone: "ok" | "info" | "warn";
  text: string;
  action?: "pick-folder" | "explain" | "load-csv" | "choose-folder" | "create";
}

export interface ScanFacts {
  imageCount: number;
  trace?: ScanTrace;
  emptyScanNotice?: string;
  csvName: string;
  /** Null without metadata. */
  matchStats: MatchStats | null;
  batchReplace?: boolean;
  lacksFolder?: boolean;
  missingLevel?: MissingLevel | null;
}

export const NO_LIBRARY_FOLDER = "还没有图库文件夹，入库前请先选择";

export const MISSING_LEVEL = {
  store: "还没有店铺，请先创建店铺",
  category: "这个店铺还没有品类，请先创建品类",
};

export const CSV_IGNORED = "批量替换不写入元信息，CSV 已忽略";

/** The one thing most worth saying about a scan. What was left out comes first. */
export function describeScan(facts: ScanFacts): ResultBarModel | null {
  const { imageCount, trace, emptyScanNotice, csvName, matchStats, batchReplace, missingLevel } = facts;
  if (imageCount === 0 && emptyScanNotice)
    return { tone: "warn", text: emptyScanNotice, action: "pick-folder" };
  if (facts.lacksFolder) return { tone: "warn", text: NO_LIBRARY_FOLDER, action: "choose-folder" };
  if (imageCount === 0) return null;

  const isFromSubdir = trace?.collectedFrom === "subdir";
  const base = `已识别 ${imageCount} 张图片${isFromSubdir ? ` · 来自 ${trace.subdirName}/` : ""}`;

  if (missingLevel && !batchReplace)
    return { tone: "warn", text: `${base} · ${MISSING_LEVEL[missingLevel]}`, action: "create" };

  const ignored = trace?.ignoredSubdirs.map((name) => `${name}/`).join("、");
  if (ignored && isFromSubdir)
    return { tone: "warn", text: `${base} · 忽略了 ${ignored}`, action: "explain" };
  if (ignored && trace?.rootImageCount)
    return { tone: "warn", text: `${base} · 只取这一层，${ignored} 未导入`, action: "explain" };

  if (batchReplace)
    return csvName ? { tone: "warn", text: `${base} · ${CSV_IGNORED}` } : { tone: "info", text: base };

  if (!matchStats) {
    const names = [...new Set(trace?.nestedCsvPaths.map(fileNameOf))].join("、");
    if (names) return { tone: "warn", text: `${base} · 检测到 ${names}，未自动载入`, action: "load-csv" };
    return { tone: "info", text: `${base} · 未发现元信息 CSV，可直接入库；Excel 表格请先另存为 CSV` };
  }

  const { matched, noMeta, unmatchedRows, sharedRows } = matchStats;
  const text = `${base} · 已匹配 ${csvName}（${Math.min(matched, imageCount)}/${imageCount}）`;
  return noMeta === 0 && unmatchedRows.length === 0 && sharedRows.length === 0
    ? { tone: "ok", text }
    : { tone: "info", text, action: "explain" };
}
