import { readMetaCsv } from "@renderer/lib/intake/meta-csv";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { nameSome } from "@shared/name-some";
import { useState } from "react";
import { refreshGallery } from "../store/gallery-store";

const NAMED_ROWS = 5;

/** Adds metadata to archived images by their item codes, anywhere in the library. */
export function useMetaCsvImport() {
  const [metaImporting, setMetaImporting] = useState(false);

  async function handleMetaCsv(file: File): Promise<void> {
    setMetaImporting(true);
    await attempt(() => importMetaCsv(file));
    setMetaImporting(false);
  }

  return { metaImporting, handleMetaCsv };
}

async function importMetaCsv(file: File): Promise<void> {
  const { metaMap, rowCount, errors } = await readMetaCsv(file);
  if (rowCount === 0)
    return toastError(errors[0] ? `${errors[0]}。「文件名」一列要填货号` : "CSV 无有效数据行");

  const { updated, unchanged, notFound } = await invoke("images:import-meta-csv", metaMap);
  const unmatched = notFound.length > 0 ? `，未匹配 ${notFound.length} 张（${nameRows(notFound)}）` : "";
  const warnings = errors.length > 0 ? `；CSV 警告 ${errors.length} 条（${nameSome(errors, 1)}）` : "";
  if (updated + unchanged === 0)
    return toastError(`元信息未补充：没有一行对得上图库里的货号${unmatched}${warnings}`);

  const toast = unmatched || warnings ? toastError : toastSuccess;
  toast(`元信息补充完成：更新 ${updated} 张，无变化 ${unchanged} 张${unmatched}${warnings}`);
  void refreshGallery();
}

function nameRows(codes: string[]): string {
  const rest = codes.length > NAMED_ROWS ? "，详见「设置 → 帮助与关于」导出的日志" : "";
  return nameSome(codes, NAMED_ROWS) + rest;
}
