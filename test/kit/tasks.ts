import { type Task, TaskManager, taskManager } from "@main/services/task";
import type { TaskInfo, TaskProgress } from "@shared/types";
import { afterTest } from "./cleanup";

interface RunOptions {
  /** Hears every report, the lane's own "正在执行…" first; `cancel` asks the task to stop. */
  onProgress?: (progress: TaskProgress, cancel: () => void) => void;
}

/** Runs a task on the real lane: gives its result, or fails with its error. */
export function runTask<Result>(task: Task<Result>, { onProgress }: RunOptions = {}): Promise<Result> {
  const { taskId, promise } = taskManager.submit(task);
  const unsubscribe = taskManager.on("task:progress", (progress) => {
    if (progress.taskId === taskId) onProgress?.(progress, () => taskManager.cancel(taskId));
  });
  return promise.finally(unsubscribe);
}

/** Waits for a task that a channel has submitted, however it ends. */
export async function taskEnd(taskId: string): Promise<TaskInfo> {
  for (;;) {
    const info = taskManager.get(taskId);
    if (!info) throw new Error(`No task ${taskId}`);
    if (info.status !== "running") return info;
    await new Promise((resolve) => setTimeout(resolve, 2));
  }
}

/** Keeps a task executing until the returned function is called, or the test ends. */
export async function occupyLane(): Promise<() => Promise<void>> {
  const started = gate();
  const released = gate();
  const { promise } = taskManager.submit({
    type: "export",
    run: () => {
      started.open();
      return released.opened;
    },
  });
  const release = () => {
    released.open();
    return promise;
  };
  afterTest(release);
  await started.opened;
  return release;
}

/** Something to wait for, which the test lets happen when it likes. */
export function gate(): { opened: Promise<void>; open: () => void } {
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { opened, open };
}

/** Ends what a test left on the process-wide lane, and forgets its tasks and listeners. */
export async function resetTaskLane(): Promise<void> {
  await taskManager.drain(2000);
  Object.assign(taskManager, new TaskManager());
}
