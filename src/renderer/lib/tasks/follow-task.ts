import { newRunningTask, type TaskMaps } from "@renderer/stores/task-core";
import { putTask, useTaskStore } from "@renderer/stores/task-store";
import type { TaskType } from "@shared/types";

export type TaskOutcome<Result = unknown> =
  { status: "finished"; result: Result } | { status: "failed"; error: string } | { status: "cancelled" };

/** Completes when the task has ended, however the window learns of that. It never fails. */
export function followTask<Result>(taskId: string, type: TaskType): Promise<TaskOutcome<Result>> {
  // A host's task would otherwise be unknown until the next poll. Once it runs here, its end is found out.
  if (!useTaskStore.getState().tasks[taskId]) putTask(newRunningTask(taskId, type, Date.now()));

  return new Promise((resolve) => {
    const check = (state: TaskMaps) => {
      const outcome = outcomeOf<Result>(taskId, state);
      if (!outcome) return;
      unsubscribe();
      resolve(outcome);
    };
    const unsubscribe = useTaskStore.subscribe(check);
    check(useTaskStore.getState());
  });
}

function outcomeOf<Result>(taskId: string, { tasks, results }: TaskMaps): TaskOutcome<Result> | null {
  const task = tasks[taskId];
  switch (task?.status) {
    case undefined:
    case "running":
      return null;
    case "finished":
      return { status: "finished", result: results[taskId] as Result };
    case "failed":
      return { status: "failed", error: task.error ?? "" };
    case "cancelled":
      return { status: "cancelled" };
  }
}
