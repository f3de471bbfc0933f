import { ipcHandle } from "@main/ipc";
import { ingestRepository } from "@main/services/ingest";
import { libraryService, listTrash, purgeTrashEntries, restoreTrashEntries } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { taskManager } from "@main/services/task";
import { errorMessage } from "@shared/errors";

export function registerTrashIpc(): void {
  ipcHandle("trash:list", (query) => listTrash(libraryService.root(), query ?? {}));
  ipcHandle("trash:restore", ({ ids }) =>
    taskManager.runExclusively(() => restoreTrashEntries(libraryService.root(), ids)),
  );
  ipcHandle("trash:purge", (selection) =>
    taskManager.runExclusively(() =>
      purgeTrashEntries(libraryService.root(), selection, { onFilePurged: retirePlacements }),
    ),
  );
}

/** The file is gone by now, so a failure here must not report the purge as failed. */
function retirePlacements({ imageId }: { imageId: number }): void {
  try {
    ingestRepository.retireImagePlacements(imageId);
  } catch (error) {
    logWarn("MAIN", `[trash] 摆位退役失败 image #${imageId}: ${errorMessage(error)}`);
  }
}
