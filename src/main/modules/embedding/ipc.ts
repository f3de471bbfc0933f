/*
 * Lets pages list, download and select embedding models, and rebuild the vectors or ask for their
 * state. Downloads and switches first pass `assertNotPartner`, a rebuild passes
 * `assertLocalLibrary`, so a refusal comes before any change.
 */
import { ipcEvents, ipcHandle } from "@main/ipc";
import { announceCapabilities } from "@main/services/capabilities";
import { assertLocalLibrary, assertNotPartner } from "@main/services/connection-state";
import { embeddingService, getVectorSpaceStatus } from "@main/services/embedding";
import { announceDownload } from "@main/services/model-download";
import { settingsService } from "@main/services/settings";
import { taskManager } from "@main/services/task";
import { RebuildVectorsTask } from "./rebuild";
import { autoRebuildIfStale } from "./vector-space";

export function registerEmbeddingIpc(): void {
  ipcHandle("embedding:models", () => embeddingService.listModels());

  ipcHandle("embedding:download-model-file", ({ modelId, kind }) => {
    assertNotPartner();
    return announceDownload(
      "embedding",
      embeddingService.downloadAsset(modelId, kind, (done, total) =>
        ipcEvents.emit("embedding:download-progress", { modelId, kind, done, total }),
      ),
    );
  });

  ipcHandle("embedding:select-model", async ({ modelId }) => {
    assertNotPartner();
    const capability = await embeddingService.selectModel(modelId);
    // A page that kept the old tier and file would write them back with its next save.
    ipcEvents.emit("settings:changed", settingsService.getAll());
    announceCapabilities();
    // Comes after the switch, since the vectors are to be judged against the model that is now
    // selected. The answer to the page does not wait for the rebuild.
    autoRebuildIfStale("切换本地模型档位");
    return capability;
  });

  ipcHandle("embedding:rebuild-vectors", () => {
    assertLocalLibrary();
    // The page gets the id at once, while the run may still be waiting.
    return { taskId: taskManager.submit(new RebuildVectorsTask()).taskId };
  });

  ipcHandle("embedding:vector-status", getVectorSpaceStatus);
}
