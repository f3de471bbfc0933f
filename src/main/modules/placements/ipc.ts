import { ipcHandle } from "@main/ipc";
import { assertLocalLibrary } from "@main/services/connection-state";
import { taskManager } from "@main/services/task";
import { placementRepository } from "./repository";

export function registerPlacementsIpc(): void {
  ipcHandle("placements:precheck", ({ imageIds, ...target }) =>
    placementRepository.precheck(imageIds, target),
  );
  ipcHandle("placements:reuse", ({ imageIds, ...target }) => {
    assertLocalLibrary();
    return taskManager.runExclusively(() => placementRepository.reuse(imageIds, target));
  });
}
