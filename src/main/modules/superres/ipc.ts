/*
 * Connects the `superres:` channels with the enlarging service and the task manager. Only a run
 * becomes a task; the other channels answer directly, and a download sends progress events while
 * its request is open.
 */
import { ipcEvents, ipcHandle } from "@main/ipc";
import { checkImage } from "@main/modules/batch";
import { pickModelFile } from "@main/modules/common";
import { libraryService } from "@main/services/library";
import { logInfo } from "@main/services/logger";
import { announceDownload } from "@main/services/model-download";
import { superResService } from "@main/services/superres";
import { taskManager } from "@main/services/task";
import type { SuperResParams, SuperResSummary } from "@shared/types";
import { SuperResTask } from "./task";

export function registerSuperResIpc(): void {
  ipcHandle("superres:run", runSuperRes);
  ipcHandle("superres:last-summary", () => taskManager.lastFinishedSummary<SuperResSummary>("superres"));
  // Passes on only the scales from the capability, not the reason why there may be none.
  ipcHandle("superres:supported-scales", () => superResService.getCapability().scales);
  ipcHandle("superres:validate-path", ({ path }) => checkImage(path));
  ipcHandle("superres:scan-folder", ({ folder }) => libraryService.scanImages(folder, { anySize: true }));
  ipcHandle("superres:pick-model-file", () => pickModelFile("选择放大组件文件（.onnx）"));
  ipcHandle("superres:download-model", ({ modelId }) =>
    announceDownload(
      "superres",
      superResService.downloadModel(modelId, (done, total) =>
        ipcEvents.emit("superres:download-progress", { done, total }),
      ),
    ),
  );
}

/**
 * Returns as soon as the task is submitted. Failures of single pictures therefore never reach this
 * caller; they are in the summary that `superres:last-summary` gives.
 */
function runSuperRes(params: SuperResParams): { taskId: string } {
  const { paths, scale, mode, outputDir } = params;
  logInfo("MAIN", `[superres:run] paths=${paths.length} scale=${scale}× mode=${mode} out=${outputDir}`);
  return { taskId: taskManager.submit(new SuperResTask(params)).taskId };
}
