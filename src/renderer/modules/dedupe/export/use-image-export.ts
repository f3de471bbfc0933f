/*
 * Runs the export of the kept images from confirmation to report. The state goes from "idle" to
 * "confirming" to "exporting" and back, and the buttons and the dialog follow it. `confirm` reads
 * the result and the exclude list from the store when it is called, copies directly or by way of
 * the host, and only after success remembers the folder and calls `onExported`.
 */
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { rememberFolder, useFolderChoice } from "@renderer/lib/requests/remembered-folder";
import { isPartnerMachine } from "@renderer/stores/remote-store";
import { toastSuccess } from "@renderer/stores/toast-store";
import type { DedupeExportParams } from "@shared/types";
import { useState } from "react";
import { review, withFixedDecisions } from "../store/review-store";

export interface ExportOutcome {
  /**
   * The names answered by the export request.
   */
  kept: string[];
  /**
   * The exclude list exactly as it was sent with the request.
   */
  discarded: string[];
  outputDir: string;
}

/** The export of the kept images: its folder, its confirmation and the request. */
export function useImageExport(onExported: (outcome: ExportOutcome) => void) {
  const [outputDir, setOutputDir] = useFolderChoice("lastDedupeExportDir");
  const [state, setState] = useState<"idle" | "confirming" | "exporting">("idle");

  async function confirm(): Promise<void> {
    setState("exporting");
    await attempt(async () => {
      if (!outputDir) throw new Error("请先选择导出目录");
      const { result, getExcludeList } = review();
      if (!result) return;
      // Built once, so the exclude list that is sent is also the one reported as discarded.
      const params = { outputDir, exclude: getExcludeList(), scannedAt: result.scannedAt };
      await withFixedDecisions(async () => {
        const kept = await (isPartnerMachine() ? exportThroughHost(params) : exportHere(params));
        await rememberFolder("lastDedupeExportDir", outputDir);
        onExported({ kept, discarded: params.exclude, outputDir });
      });
    });
    // The early return without a result also ends here, so the dialog doesn't stay in "exporting".
    setState("idle");
  }

  return {
    outputDir,
    setOutputDir,
    state,
    ask: () => setState("confirming"),
    cancel: () => setState("idle"),
    confirm,
  };
}

/** These two answer the names of the copies, and fail unless all of them are in the folder. */
async function exportHere(params: DedupeExportParams): Promise<string[]> {
  const { files } = await invoke("dedupe:export", params);
  toastSuccess(`已确认并导出 ${files.length} 张图片`);
  return files;
}

/** Without a folder, the host copies into a temporary one of its own. */
async function exportThroughHost(params: DedupeExportParams): Promise<string[]> {
  const { files, paths = [] } = await invoke("dedupe:export", { ...params, outputDir: "" });
  const { downloaded } = await invoke("remote:download-files", { paths, destDir: params.outputDir });
  // Compares counts, not names: 10 files with 8 downloaded leave 2 missing. The error then stops
  // `confirm` before it remembers the folder or reports an outcome.
  const missing = files.length - downloaded;
  if (missing > 0) {
    throw new Error(
      `${files.length} 张图片中有 ${missing} 张没能从主机取回。审核结果还在，请检查磁盘空间和网络后再次导出`,
    );
  }
  toastSuccess(`已从主机取回并导出 ${files.length} 张图片`);
  return files;
}
