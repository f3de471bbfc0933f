/*
 * Exports the details as CSV in two moves: `ask` picks a folder and `confirm` writes the file
 * there. The picked folder is held in `pendingDir` between the two, and its presence is what opens
 * the confirmation dialog. On a partner machine the file is written by the host first and then
 * downloaded into the folder.
 */
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { rememberFolder } from "@renderer/lib/requests/remembered-folder";
import { isPartnerMachine } from "@renderer/stores/remote-store";
import { toastSuccess } from "@renderer/stores/toast-store";
import { useState } from "react";
import type { ReviewRecord } from "../store/review-store";

/** The export of the details as CSV. Its folder dialog opens at `defaultDir`. */
export function useDetailsExport(defaultDir: string, findRecord: () => ReviewRecord | null | undefined) {
  const [pendingDir, setPendingDir] = useState<string | null>(null);
  const [isExporting, setExporting] = useState(false);

  // Covers the folder dialog as well as the writing, so the details buttons are disabled during
  // both.
  async function whileExporting(action: () => Promise<void>): Promise<void> {
    setExporting(true);
    await attempt(action);
    setExporting(false);
  }

  const ask = () =>
    whileExporting(async () => {
      const defaultPath = defaultDir || undefined;
      // A null answer sets no folder, and the confirmation stays closed.
      setPendingDir(await invoke("dialog:pick-folder", { title: "选择明细 CSV 保存目录", defaultPath }));
    });

  const confirm = () =>
    whileExporting(async () => {
      // Closes the dialog at once. The checks below still see the picked folder, because
      // `pendingDir` is a constant of this render.
      setPendingDir(null);
      const record = findRecord();
      if (!pendingDir || !record) return;
      const { rows, place } = await writeDetails(pendingDir, record);
      await rememberFolder("lastDedupeExportDir", pendingDir);
      toastSuccess(`已导出明细 CSV（${rows} 行）：${place}`);
    });

  return { findRecord, pendingDir, isExporting, ask, confirm, cancel: () => setPendingDir(null) };
}

async function writeDetails(
  folder: string,
  { result, decisions }: ReviewRecord,
): Promise<{ rows: number; place: string }> {
  const isRemote = isPartnerMachine();
  const { filePath, rows } = await invoke("dedupe:export-details", {
    outputDir: isRemote ? "" : folder,
    decisions,
    scannedAt: result.scannedAt,
  });
  if (!isRemote) return { rows, place: filePath };

  const { failed } = await invoke("remote:download-files", { paths: [filePath], destDir: folder });
  // The download carries a single path, so one failure means there is no file to report.
  if (failed.length > 0) throw new Error("明细 CSV 从主机取回失败");
  return { rows, place: folder };
}
