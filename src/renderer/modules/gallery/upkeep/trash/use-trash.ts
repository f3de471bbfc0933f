/*
 * Reads the trash page by page and runs restores and purges on it. Both writes pass through one
 * wrapper, which marks the panel busy, reports a failure and reads the first page again after a
 * success. The list is also read again when a running task ends. Because reads can overlap, a
 * reply counts only if no newer read has begun.
 */
import { invoke } from "@renderer/lib/requests/invoke";
import { newestOnly } from "@renderer/lib/requests/newest";
import { resumesByItself, runningTaskCount, runningTasks } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import { toastError, toastInfo, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { IpcArgs } from "@shared/ipc";
import type { TrashEntry, TrashListResult, TrashRestoreResult } from "@shared/types";
import { useCallback, useEffect, useState } from "react";
import { refreshGallery } from "../../store/gallery-store";

const PAGE_SIZE = 200;
const EMPTY: TrashListResult = { entries: [], total: 0, totalBytes: 0, hasMore: false };

export type Trash = ReturnType<typeof useTrash>;

/** Of all restores since the panel was opened: they are registered in one step. */
export type RestoredFiles = Pick<TrashRestoreResult, "restoredPaths" | "needsManualImport">;

export function useTrash() {
  const { list, state, loadAfter } = useTrashList();
  const [isBusy, setBusy] = useState(false);
  const [restored, setRestored] = useState<RestoredFiles>({ restoredPaths: [], needsManualImport: [] });
  // The main process would refuse a restore or a purge meanwhile. The library's recognition lets them pass.
  const isTaskRunning = useTaskStore(({ tasks }) =>
    runningTasks(tasks).some((task) => !resumesByItself(task)),
  );

  // The catch serves the action, because loadAfter handles its own errors. If the action throws,
  // the list isn't read again, but busy still ends.
  async function write(failure: string, action: () => Promise<void>): Promise<void> {
    setBusy(true);
    try {
      await action();
      await loadAfter([]);
    } catch (error) {
      toastError(`${failure}：${errorMessage(error)}`);
    }
    setBusy(false);
  }

  async function restore(id: string): Promise<void> {
    const result = await invoke("trash:restore", { ids: [id] });
    // Results are added to the earlier ones and don't replace them. A reply with none restored
    // leaves the notice as it was and reports only its error.
    if (result.restored > 0) {
      setRestored((before) => ({
        restoredPaths: [...before.restoredPaths, ...result.restoredPaths],
        needsManualImport: [...before.needsManualImport, ...result.needsManualImport],
      }));
      toastSuccess(`已恢复 ${result.restored} 个文件，已放回图库文件夹`);
      toastInfo("补录后才会重新出现在图库：请点「去盘点并补录」");
      void refreshGallery();
    }
    if (result.failed[0]) toastError(`恢复失败：${result.failed[0].error}`);
  }

  return {
    ...list,
    state,
    restored,
    isBusy,
    isTaskRunning,
    canWrite: !isBusy && !isTaskRunning,
    // Appends to what is loaded: with 200 entries it asks for offset 200. With none it reads the
    // first page, which also makes it the retry.
    loadMore: () => loadAfter(list.entries),
    restore: (id: string) => write("恢复失败", () => restore(id)),
    purge: (which: IpcArgs<"trash:purge">[0]) => write("清理失败", () => purge(which)),
  };
}

/**
 * A purge can succeed in part, so both toasts may appear for one call.
 */
async function purge(which: IpcArgs<"trash:purge">[0]): Promise<void> {
  const { deleted, failed } = await invoke("trash:purge", which);
  if (deleted > 0) toastSuccess(`已彻底删除 ${deleted} 个文件（不可恢复）`);
  if (failed.length > 0) toastError(`部分文件删除失败：${failed.map(({ error }) => error).join("；")}`);
}

function useTrashList() {
  const [list, setList] = useState(EMPTY);
  const [state, setState] = useState<"loading" | "failed" | "loaded">("loading");
  // React calls newestOnly once as the initialiser and keeps what it returns, so all reads of this
  // panel are compared with one another.
  const [begin] = useState(newestOnly);

  const loadAfter = useCallback(
    async (kept: TrashEntry[]) => {
      const isNewest = begin();
      setState("loading");
      try {
        const page = await invoke("trash:list", { offset: kept.length, limit: PAGE_SIZE });
        // A page asked for before a purge would bring back what is gone.
        if (!isNewest()) return;
        setList({ ...page, entries: [...kept, ...page.entries] });
        setState("loaded");
      } catch (error) {
        // An outdated failure is dropped like an outdated page, or it would mark a newer list as
        // failed.
        if (!isNewest()) return;
        toastError(`读取回收站失败：${errorMessage(error)}`);
        setState("failed");
      }
    },
    [begin],
  );
  useEffect(() => {
    void loadAfter([]);
    // A replacement adds files, and emptying the trash must not destroy more than its question has counted.
    return useTaskStore.subscribe(({ tasks }, previous) => {
      // Compares counts, so a task that starts doesn't trigger a read, while one that ends does.
      // The same store change frees the buttons through isTaskRunning.
      if (runningTaskCount(tasks) < runningTaskCount(previous.tasks)) void loadAfter([]);
    });
  }, [loadAfter]);

  return { list, state, loadAfter };
}
