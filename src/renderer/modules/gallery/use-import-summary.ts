// The task store changes with every file of every task. It is read here on demand or outside rendering, so
// that the gallery does not redraw with it.

import { isBoxOpen } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { attempt } from "@renderer/lib/requests/attempt";
import type { TaskMaps } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import { toastError } from "@renderer/stores/toast-store";
import type { ImportSummary } from "@shared/types";
import { useEffect, useState } from "react";
import { exportCopies, reportExport } from "./export-copies";
import { refreshGallery } from "./store/gallery-store";

const BUSY_CHECK_MS = 250;

/**
 * The summary on display. It opens by itself at the end of an import that this page saw running, as soon as
 * nothing else is under way: it would take the rest of a text, or the click that was meant for a question.
 */
export function useGalleryImportSummary() {
  const [summaryModal, setSummaryModal] = useState<ImportSummary | null>(null);

  useEffect(() => {
    const seenRunning = new Set<string>();
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Polled: a field that is removed reports no loss of the focus, and the next one may be about to take it.
    function openWhenFree(summary: ImportSummary): void {
      clearTimeout(timer);
      if (isTyping() || isBoxOpen()) timer = setTimeout(() => openWhenFree(summary), BUSY_CHECK_MS);
      else setSummaryModal(summary);
    }
    function followImports({ tasks, results }: TaskMaps): void {
      for (const { taskId, type, status } of Object.values(tasks)) {
        if (type === "import" && status === "running") seenRunning.add(taskId);
        if (status === "running" || !seenRunning.delete(taskId)) continue;
        if (results[taskId]) openWhenFree(results[taskId] as ImportSummary);
        // A host's import raises no event on a partner machine, and a cancelled replacement has replaced some.
        void refreshGallery();
      }
    }
    followImports(useTaskStore.getState());
    const unsubscribe = useTaskStore.subscribe(followImports);
    return () => {
      unsubscribe();
      clearTimeout(timer);
    };
  }, []);

  return { summaryModal, setSummaryModal };
}

function isTyping(): boolean {
  const field = document.activeElement;
  return (
    field instanceof HTMLTextAreaElement ||
    (field instanceof HTMLInputElement && ["text", "search"].includes(field.type))
  );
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
    const title = `导出本次入库的 ${formatCount(names.length)} 张图片副本到…`;
    const outcome = await exportCopies({ images: { names }, title, folderSetting: "lastImportExportDir" });
    if (outcome) reportExport(outcome, "未找到");
  });
}
