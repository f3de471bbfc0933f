/*
 * Connects the `removebg:` channels with the code that does the work. A batch becomes a task for
 * the task manager, boards are cut out within their request, and retuning works on the last
 * finished batch in the module state. The channels for the model and for checking paths go
 * straight to services.
 */
import { ipcEvents, ipcHandle } from "@main/ipc";
import { checkImage } from "@main/modules/batch";
import { pickModelFile } from "@main/modules/common";
import { libraryService } from "@main/services/library";
import { logInfo } from "@main/services/logger";
import { announceDownload } from "@main/services/model-download";
import { removeBgService } from "@main/services/removebg";
import { taskManager } from "@main/services/task";
import type { RemoveBgParams, RemoveBgSummary } from "@shared/types";
import { cutOutBoards } from "./board-cutout";
import { previewRetune, revealOutput, saveRetune } from "./results";
import { RemoveBgTask } from "./task";

export function registerRemoveBgIpc(): void {
  ipcHandle("removebg:run", runRemoveBg);
  ipcHandle("removebg:last-summary", () => taskManager.lastFinishedSummary<RemoveBgSummary>("removebg"));
  ipcHandle("removebg:capability", () => removeBgService.getCapability());
  ipcHandle("removebg:validate-path", ({ path }) => checkImage(path));
  ipcHandle("removebg:scan-folder", ({ folder }) => libraryService.scanImages(folder, { anySize: true }));
  ipcHandle("removebg:pick-model-file", () => pickModelFile("选择抠图组件文件（.onnx）"));
  // Progress goes out as events while the request itself is still open.
  ipcHandle("removebg:download-model", ({ modelId }) =>
    announceDownload(
      "removebg",
      removeBgService.downloadModel(modelId, (done, total) =>
        ipcEvents.emit("removebg:download-progress", { done, total }),
      ),
    ),
  );
  ipcHandle("removebg:cutout", ({ items }) => cutOutBoards(items));
  ipcHandle("removebg:retune-preview", previewRetune);
  ipcHandle("removebg:retune-save", saveRetune);
  // Takes a bare name and not a path; it must be one that the last batch has written.
  ipcHandle("removebg:reveal-item", ({ name }) => revealOutput(name));
}

/**
 * Answers with the task's id without waiting for the batch, whose summary can be fetched later
 * through `removebg:last-summary`.
 */
function runRemoveBg(params: RemoveBgParams): { taskId: string } {
  const { paths, alphaCutoff, featherPx, outputDir } = params;
  logInfo(
    "MAIN",
    `[removebg:run] paths=${paths.length} cutoff=${alphaCutoff} feather=${featherPx} out=${outputDir}`,
  );
  return { taskId: taskManager.submit(new RemoveBgTask(params)).taskId };
}
