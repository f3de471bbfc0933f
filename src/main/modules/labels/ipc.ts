import { ipcHandle } from "@main/ipc";
import { galleryRepository } from "@main/modules/gallery";
import { assertLocalLibrary } from "@main/services/connection-state";
import { taskManager } from "@main/services/task";
import { aiClear, aiSuggest, LabelTask } from "./labeller";
import { getThreshold, setThreshold } from "./threshold";

export function registerLabelIpc(): void {
  ipcHandle("labels:list", (scope) => galleryRepository.listLabels(scope));
  ipcHandle("labels:create", (input) => write(() => galleryRepository.createLabel(input)));
  ipcHandle("labels:update", (input) => write(() => galleryRepository.updateLabel(input)));
  ipcHandle("labels:delete", ({ id }) => write(() => galleryRepository.deleteLabel(id)));
  ipcHandle("labels:merge", ({ fromId, toId }) => write(() => galleryRepository.mergeLabels(fromId, toId)));

  ipcHandle("labels:set-images", ({ ids, labelIds, source, confidence }) =>
    write(() => galleryRepository.setImagesLabels(ids, labelIds, source, confidence)),
  );
  ipcHandle("labels:remove-images", ({ ids, labelIds, feedback }) =>
    write(() => galleryRepository.removeImagesLabels(ids, labelIds, feedback === "negative")),
  );

  ipcHandle("labels:ai-suggest", ({ imageId, limit }) => aiSuggest(imageId, limit));
  ipcHandle("labels:ai-run", (request) => {
    assertLocalLibrary();
    return { taskId: taskManager.submit(new LabelTask(request)).taskId };
  });
  ipcHandle("labels:ai-clear", () => write(aiClear));

  ipcHandle("labels:get-settings", () => ({ threshold: getThreshold() }));
  ipcHandle("labels:set-settings", ({ threshold }) =>
    write(() => ({ threshold: setThreshold(threshold ?? getThreshold()) })),
  );
}

/** Refused while a task executes, and on a copy of a host's library. */
function write<T>(change: () => T | Promise<T>): Promise<T> {
  assertLocalLibrary();
  return taskManager.runExclusively(change);
}
