// The task store changes with every file of every task. It is read here on demand or outside rendering, so
// that the gallery does not redraw with it.

import { attempt } from "@renderer/lib/requests/attempt";
import type { TaskMaps } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import { toastError } from "@renderer/stores/toast-store";
import type { ImportSummary } from "@shared/types";
import { useEffect, useState } from "react";
import { exportCopies, reportExport } from "./export-copies";
import { refreshGallery } from "./store/gallery-store";

/** The summary on display. It opens by itself at the end of an import that this page saw running. */
export function useGalleryImportSummary() {
  const [summaryModal, setSummaryModal] = useState<ImportSummary | null>(null);

  useEffect(() => {
    const seenRunning = new Set<string>();
    function followImports({ tasks, results }: TaskMaps): void {
      for (const { taskId, type, status } of Object.values(tasks)) {
        if (type === "import" && status === "running") seenRunning.add(taskId);
        if (status !== "finished" || !seenRunning.delete(taskId)) continue;
        if (results[taskId]) setSummaryModal(results[taskId] as ImportSummary);
        // A host's import raises no event on a partner machine.
        void refreshGallery();
      }
    }
    followImports(useTaskStore.getState());
    return useTaskStore.subscribe(followImports);
  }, []);

  return { summaryModal, setSummaryModal };
}

/** The task store holds a task for half a minute after its end. */
export function getLastImportSummary(): ImportSummary | null {
  const { tasks, results } = useTaskStore.getState();
  const last = Object.values(tasks).findLast(
    ({ taskId, type, status }) => type === "import" && status === "finished" && results[taskId],
  );
  return last ? (results[last.taskId] as ImportSummary) : null;
}

export async function exportRenamedFromSummary({ importedNames: names }: ImportSummary): Promise<void> {
  if (names.length === 0) return toastError("没有可导出的入库图片");
  await attempt(async () => {
    const title = `导出本次入库的 ${names.length} 张图片副本到…`;
    const outcome = await exportCopies({ images: { names }, title, folderSetting: "lastImportExportDir" });
    if (outcome) reportExport(outcome, "未找到");
  });
}
