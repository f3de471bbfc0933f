// The ways in which metadata gets into the draft.

import { parseMetaCsv, readMetaCsv } from "@renderer/lib/intake/meta-csv";
import { attempt } from "@renderer/lib/requests/attempt";
import { invokeLocal } from "@renderer/lib/requests/invoke";
import { toastError, toastInfo, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import { fileNameOf } from "@shared/filename";
import type { ScannedCsv } from "@shared/types";
import { matchStatsOf } from "../review/rules";
import { useImportWorkbench } from "../workbench-store";
import { type CsvFile, groupByFolder, withLoaded } from "./folder-csv";

const NAMED_ERRORS = 5;

/** Returns the words for the caller's success toast. */
export function loadScannedCsv(files: ScannedCsv[]): string {
  return load(files.map((file) => ({ ...file, result: parseMetaCsv(file.content) }))).summary;
}

export function loadCsvByPaths(paths: string[]): Promise<boolean> {
  return attempt(async () => {
    // The files lie on this machine, also while it works on a host's library.
    const files = await invokeLocal("import:read-csv", { paths });
    if (files.length > 0) toastSuccess(loadScannedCsv(files));
    const read = new Set(files.map(({ path }) => path));
    sayLeftOut(paths.filter((path) => !read.has(path)));
  });
}

/** Without a word the metadata would simply be missing. */
export function sayLeftOut(paths: string[]): void {
  if (paths.length > 0) toastError(`CSV 过大或无法读取，没有载入：${paths.map(fileNameOf).join("、")}`);
}

export async function loadChosenCsv(...files: File[]): Promise<void> {
  try {
    const read = files.map(async (file) => ({ filename: file.name, result: await readMetaCsv(file) }));
    const { isClean, summary } = load(await Promise.all(read));
    if (isClean) toastSuccess(summary);
  } catch (error) {
    toastError(`CSV 读取失败: ${errorMessage(error)}`);
  }
}

export function removeCsv(): void {
  useImportWorkbench.getState().setCsv([]);
}

/** What is readable is loaded; a toast names the first problems. */
function load(files: CsvFile[]): { isClean: boolean; summary: string } {
  const { items, csv, setCsv } = useImportWorkbench.getState();
  const loaded = groupByFolder(files, items);
  setCsv(withLoaded(csv, loaded));

  const { matched, unmatchedRows } = matchStatsOf(items, loaded);
  const rest = unmatchedRows.length > 0 ? `，${unmatchedRows.length} 行没有对应的图片` : "";
  const summary =
    items.length > 0 ? `自动匹配元信息 ${matched} 行${rest}` : `已载入元信息 ${unmatchedRows.length} 行`;

  const errors = loaded.flatMap(({ errors }) => errors);
  const conflicts = loaded.flatMap(({ conflicts }) => conflicts);
  if (errors.length > 0) toastError(errors.slice(0, NAMED_ERRORS).join("\n"));
  else if (conflicts.length > 0)
    toastInfo(`${summary}；${conflicts.length} 个文件名在多个 CSV 中重复定义，已按后载入覆盖`);
  return { isClean: errors.length + conflicts.length === 0, summary };
}
