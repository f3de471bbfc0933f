import type { TaskMaps } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";

/** Whoever submitted it, and also while it waits in the lane. The caller is not redrawn for its progress. */
export function useRunningImportId(): string | null {
  return useTaskStore(runningImportId);
}

function runningImportId({ tasks }: TaskMaps): string | null {
  const running = Object.values(tasks).find(({ type, status }) => type === "import" && status === "running");
  return running?.taskId ?? null;
}
