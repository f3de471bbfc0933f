/*
 * Connects the label channels to the gallery repository, the AI labeller and the threshold
 * setting. Short writes pass through writeToLibrary, which refuses them while a task executes;
 * reads go straight through. A labelling run is submitted as a task of its own, and its caller
 * gets the task id and not the result.
 */
import { ipcHandle } from "@main/ipc";
import { galleryRepository } from "@main/modules/gallery";
import { assertLocalLibrary } from "@main/services/connection-state";
import { taskManager, writeToLibrary } from "@main/services/task";
import { aiClear, aiSuggest, LabelTask } from "./labeller";
import { getThreshold, setThreshold } from "./threshold";

export function registerLabelIpc(): void {
  ipcHandle("labels:list", (scope) => galleryRepository.listLabels(scope));
  ipcHandle("labels:create", (input) => writeToLibrary(() => galleryRepository.createLabel(input)));
  ipcHandle("labels:update", (input) => writeToLibrary(() => galleryRepository.updateLabel(input)));
  ipcHandle("labels:delete", ({ id }) => writeToLibrary(() => galleryRepository.deleteLabel(id)));
  ipcHandle("labels:merge", ({ fromId, toId }) =>
    writeToLibrary(() => galleryRepository.mergeLabels(fromId, toId)),
  );

  ipcHandle("labels:set-images", ({ ids, labelIds, source, confidence }) =>
    writeToLibrary(() => galleryRepository.setImagesLabels(ids, labelIds, source, confidence)),
  );
  // Without "negative" the label just comes off, and a later AI run may put it back.
  ipcHandle("labels:remove-images", ({ ids, labelIds, feedback }) =>
    writeToLibrary(() => galleryRepository.removeImagesLabels(ids, labelIds, feedback === "negative")),
  );

  ipcHandle("labels:ai-suggest", ({ imageId, limit }) => aiSuggest(imageId, limit));
  ipcHandle("labels:ai-run", (request) => {
    // Checked before submitting, so that the caller gets the error itself and not the id of a task
    // that would fail.
    assertLocalLibrary();
    return { taskId: taskManager.submit(new LabelTask(request)).taskId };
  });
  ipcHandle("labels:ai-clear", () => writeToLibrary(aiClear));

  ipcHandle("labels:get-settings", () => ({ threshold: getThreshold() }));
  // The reply holds the threshold that setThreshold returns, which may differ from the one sent:
  // 1.5 comes back as 1. With `??`, a threshold of 0 is kept and not taken for a missing one.
  ipcHandle("labels:set-settings", ({ threshold }) =>
    writeToLibrary(() => ({ threshold: setThreshold(threshold ?? getThreshold()) })),
  );
}
