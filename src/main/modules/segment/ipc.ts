/*
 * Connects the `segment:` channels with the segmentation service, which answers for its
 * capability, its model download, a region at given points, and the reset of a pick.
 */
import { ipcEvents, ipcHandle } from "@main/ipc";
import { logInfo } from "@main/services/logger";
import { announceDownload } from "@main/services/model-download";
import { segmentService } from "@main/services/segment";
import type { DownloadedModel } from "@shared/ipc";

export function registerSegmentIpc(): void {
  ipcHandle("segment:capability", () => segmentService.getCapability());
  ipcHandle("segment:download-model", downloadModel);
  ipcHandle("segment:region", ({ proxyPath, points, targetRect }) =>
    segmentService.segmentRegion(proxyPath, points, targetRect),
  );
  ipcHandle("segment:pick-reset", () => segmentService.resetPick());
}

/**
 * Takes no model id, unlike the downloads of the other modules. Progress events carry the phase
 * besides the bytes done and the total.
 */
function downloadModel(): Promise<DownloadedModel> {
  logInfo("MAIN", "[segment:download-model] 开始下载 MobileSAM 模型（encoder + decoder）");
  return announceDownload(
    "segment",
    segmentService.downloadModel((phase, done, total) =>
      ipcEvents.emit("segment:download-progress", { phase, done, total }),
    ),
  );
}
