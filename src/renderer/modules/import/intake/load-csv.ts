// The ways in which metadata gets into the draft. Each load replaces the one before it.

import { type CsvParseResult, parseMetaCsv, readMetaCsv } from "@renderer/lib/intake/meta-csv";
import { attempt } from "@renderer/lib/requests/attempt";
import { invokeLocal } from "@renderer/lib/requests/invoke";
import { toastError, toastInfo, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { ScannedCsv } from "@shared/types";
import { useImportWorkbench } from "../workbench-store";
import { mergeCsvResults } from "./rules";

/** Returns the words for the caller's success toast. */
export function loadScannedCsv(files: ScannedCsv[]): string {
  const results = files.map(({ content }) => parseMetaCsv(content));
  const { rowCount } = load(
    results,
    files.map(({ filename }) => filename),
    "自动匹配",
  );
  return `自动匹配元信息 ${rowCount} 行`;
}

export function loadCsvByPaths(paths: string[]): Promise<boolean> {
  return attempt(async () => {
    // The files lie on this machine, also while it works on a host's library.
    const files = await invokeLocal("import:read-csv", { paths });
    if (files.length > 0) toastSuccess(loadScannedCsv(files));
    else toastError("CSV 读取失败，请稍后重试");
  });
}

export async function loadChosenCsv(...files: File[]): Promise<void> {
  try {
    const results = await Promise.all(files.map(readMetaCsv));
    const { rowCount, isClean } = load(
      results,
      files.map(({ name }) => name),
      "解析",
    );
    if (isClean) toastSuccess(`解析 ${rowCount} 行元信息`);
  } catch (error) {
    toastError(`CSV 读取失败: ${errorMessage(error)}`);
  }
}

export function removeCsv(): void {
  putInDraft(null, [], []);
}

/** What is readable is loaded; a toast names the first problem. */
function load(results: CsvParseResult[], names: string[], verb: string) {
  const { conflicts, ...csv } = mergeCsvResults(results);
  putInDraft(csv, names, conflicts);

  const [error] = csv.errors;
  if (error) toastError(error);
  else if (conflicts.length > 0) {
    toastInfo(
      `${verb} ${csv.rowCount} 行；${conflicts.length} 个文件名在多个 CSV 中重复定义，已按后载入覆盖`,
    );
  }
  return { rowCount: csv.rowCount, isClean: !error && conflicts.length === 0 };
}

function putInDraft(csv: CsvParseResult | null, names: string[], conflicts: string[]): void {
  const { setCsv, setCsvName, setCsvConflicts } = useImportWorkbench.getState();
  setCsv(csv);
  setCsvName(names.join("、"));
  setCsvConflicts(conflicts);
}
