import { useLatest } from "@renderer/lib/hooks/use-latest";
import { attempt } from "@renderer/lib/requests/attempt";
import { claimAnnouncement, useTaskStore } from "@renderer/stores/task-store";
import type { TaskProgress, TaskType } from "@shared/types";
import { useCallback, useRef, useState } from "react";
import { followTask, type TaskOutcome } from "./follow-task";

interface TaskHandlers<Result> {
  onFinished?: (result: Result) => unknown;
  /** `onFinished` shows a toast of its own, in place of the task store's. */
  announcesFinish?: boolean;
  /** For every end, after `onFinished`. The task store toasts a failure and a cancellation. */
  onEnded?: (outcome: TaskOutcome<Result>) => unknown;
}

export type TaskHandle = ReturnType<typeof useTask>;

/** A page's own task, one at a time. The caller is redrawn at its start and its end, not for its progress. */
export function useTask<Result = unknown>(type: TaskType, handlers: TaskHandlers<Result> = {}) {
  const latest = useLatest(handlers);
  const [run, setRun] = useState<{ taskId: string | null } | null>(null);
  // A double click starts twice before the first redraw.
  const isBusy = useRef(false);

  const start = useCallback(
    async (submit: () => Promise<{ taskId: string } | null>): Promise<boolean> => {
      if (isBusy.current) return false;
      const show = (next: typeof run) => {
        isBusy.current = next !== null;
        setRun(next);
      };
      const end = (outcome: TaskOutcome<Result>) => {
        show(null);
        if (outcome.status === "finished") latest.current.onFinished?.(outcome.result);
        latest.current.onEnded?.(outcome);
      };

      show({ taskId: null });
      const submission = submittedId(submit);
      if (latest.current.announcesFinish) claimAnnouncement(type, submission);
      const taskId = await submission;
      show(taskId === null ? null : { taskId });
      // In a later turn, so that the caller has dealt with the start before a quick task's end arrives.
      if (taskId !== null)
        void followTask<Result>(taskId, type).then((outcome) => setTimeout(end, 0, outcome));
      return taskId !== null;
    },
    [type, latest],
  );

  const taskId = run?.taskId ?? null;
  return {
    /** From the start of the submission to the end of the task. */
    isRunning: run !== null,
    /** Null until the submission is answered, and after the end. */
    taskId,
    /**
     * Answers whether a task was submitted. A failure of `submit` becomes an error toast; it may also
     * answer null to give up quietly.
     */
    start,
    cancel: () => attempt(async () => taskId && useTaskStore.getState().cancel(taskId)),
  };
}

async function submittedId(submit: () => Promise<{ taskId: string } | null>): Promise<string | null> {
  let taskId: string | null = null;
  await attempt(async () => {
    taskId = (await submit())?.taskId ?? null;
  });
  return taskId;
}

/** Changes with every file, so only the small component that shows the progress should call it. */
export function useTaskProgress(taskId: string | null): TaskProgress | undefined {
  return useTaskStore(({ tasks }) => {
    const task = tasks[taskId ?? ""];
    return task?.status === "running" ? task.progress : undefined;
  });
}

export function useIsCancelling(taskId: string | null): boolean {
  return useTaskStore(({ tasks }) => tasks[taskId ?? ""]?.isCancelling ?? false);
}
