/*
 * Connects the page's convert channels to the services for sessions, templates and sizes. Most
 * handlers pass their parameters on and return the answer, while an export is handed to the task
 * manager and runs on after the reply. Channels have to be registered before a request can reach
 * them.
 */
import { ipcHandle } from "@main/ipc";
import { galleryRepository } from "@main/modules/gallery";
import { logInfo } from "@main/services/logger";
import { taskManager, writeToLibrary } from "@main/services/task";
import { ConvertExportTask } from "./export/task";
import { convertService } from "./service";
import { clipTemplateService, resolveAlignTarget } from "./templates/service";
import { pickTemplateFile } from "./templates/source";

export function registerConvertIpc(): void {
  ipcHandle("convert:preset-size", ({ storeId, categoryId }) =>
    galleryRepository.getSize(storeId, categoryId),
  );
  ipcHandle("convert:start-session", (params) => {
    const { folder, storeId, categoryId } = params;
    logInfo("MAIN", `[convert:start-session] folder=${folder} store=${storeId} category=${categoryId}`);
    return convertService.startSession(params);
  });
  ipcHandle("convert:session", ({ sessionId }) => convertService.get(sessionId));
  ipcHandle("convert:update-session", ({ sessionId, items }) => convertService.update(sessionId, items));
  ipcHandle("convert:cleanup", ({ sessionId }) => convertService.cleanup(sessionId));
  ipcHandle("convert:export", (params) => {
    const { sessionId, itemIds, outputDir, format } = params;
    logInfo(
      "MAIN",
      `[convert:export] session=${sessionId} items=${itemIds.length} out=${outputDir} format=${format}`,
    );
    // The reply carries just the id. A session that is gone, or a bleed that is too large, shows
    // in the outcome of the task and not as an error of this request.
    return { taskId: taskManager.submit(new ConvertExportTask(params)).taskId };
  });

  ipcHandle("convert:align-target", async ({ target, templateId }) => ({
    targetRect: await resolveAlignTarget(target, templateId),
  }));
  ipcHandle("convert:template-list", ({ storeId, categoryId }) =>
    clipTemplateService.list(storeId, categoryId),
  );
  ipcHandle("convert:template-pick", pickTemplateFile);
  ipcHandle("convert:template-upload", (params) => {
    logInfo("MAIN", `[convert:template-upload] store=${params.storeId} category=${params.categoryId}`);
    // Upload and delete change the library, so both go through writeToLibrary; listing and picking
    // do without it.
    return writeToLibrary(() => clipTemplateService.upload(params));
  });
  ipcHandle("convert:template-delete", ({ id }) => writeToLibrary(() => clipTemplateService.delete(id)));
}
