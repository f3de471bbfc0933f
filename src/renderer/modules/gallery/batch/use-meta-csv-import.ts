import { readMetaCsv } from "@renderer/lib/intake/meta-csv";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { useState } from "react";
import { refreshGallery } from "../store/gallery-store";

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
  if (rowCount === 0) return toastError(errors[0] ?? "CSV 无有效数据行");

  const { updated, unchanged, notFound } = await invoke("images:import-meta-csv", metaMap);
  if (notFound.length > 0) console.warn("[gallery] CSV 未匹配的图片名:", notFound);
  const unmatched = notFound.length > 0 ? `，未匹配 ${notFound.length} 张（详见终端日志）` : "";
  const warnings = errors.length > 0 ? `；CSV 警告 ${errors.length} 条` : "";
  toastSuccess(`元信息补充完成：更新 ${updated} 张，无变化 ${unchanged} 张${unmatched}${warnings}`);
  void refreshGallery();
}
