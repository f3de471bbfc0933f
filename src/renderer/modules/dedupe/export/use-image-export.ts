import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { rememberFolder, useFolderChoice } from "@renderer/lib/requests/remembered-folder";
import { isPartnerMachine } from "@renderer/stores/remote-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { fileNameOf } from "@shared/filename";
import type { DedupeExportParams } from "@shared/types";
import { useState } from "react";
import { review, withFixedDecisions } from "../store/review-store";

export interface ExportOutcome {
  kept: string[];
  discarded: string[];
  outputDir: string;
  /** Names of the files that could not be fetched from the host. */
  downloadFailed: string[];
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
      const params = { outputDir, exclude: getExcludeList(), scannedAt: result.scannedAt };
      await withFixedDecisions(async () => {
        const copied = await (isPartnerMachine() ? exportThroughHost(params) : exportHere(params));
        await rememberFolder("lastDedupeExportDir", outputDir);

        const outcome = { ...copied, discarded: params.exclude, outputDir };
        onExported(outcome);
        announce(outcome);
      });
    });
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

type Copied = Pick<ExportOutcome, "kept" | "downloadFailed">;

async function exportHere(params: DedupeExportParams): Promise<Copied> {
  return { kept: (await invoke("dedupe:export", params)).files, downloadFailed: [] };
}

/** Without a folder, the host copies into a temporary one of its own. */
async function exportThroughHost(params: DedupeExportParams): Promise<Copied> {
  const { files, paths = [] } = await invoke("dedupe:export", { ...params, outputDir: "" });
  const { failed } = await invoke("remote:download-files", { paths, destDir: params.outputDir });
  return { kept: files, downloadFailed: failed.map(fileNameOf) };
}

function announce({ kept, downloadFailed }: ExportOutcome): void {
  if (downloadFailed.length > 0) {
    toastError(
      `已导出 ${kept.length} 张，其中 ${downloadFailed.length} 张取回失败（可重新发起去重后再次导出）`,
    );
  } else {
    toastSuccess(
      isPartnerMachine() ? `已从主机取回并导出 ${kept.length} 张图片` : `已确认并导出 ${kept.length} 张图片`,
    );
  }
}
