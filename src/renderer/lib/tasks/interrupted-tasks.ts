import { invoke } from "@renderer/lib/requests/invoke";
import { taskTypeLabel } from "@renderer/stores/task-core";
import { toastInfo } from "@renderer/stores/toast-store";
import type { TaskRunRecord } from "@shared/types";

type InterruptedRun = Pick<TaskRunRecord, "type" | "progressDone" | "progressTotal">;

const MAX_NAMED_RUNS = 3;

let announced = false;

/** Tells the user, once per page load, of the tasks that the last exit cut off. */
export async function announceInterruptedTasks(): Promise<void> {
  const runs = await invoke("tasks:startup-interrupted").catch(() => []);
  if (runs.length === 0 || announced) return;
  announced = true;
  toastInfo(interruptedTasksText(runs));
}

export function interruptedTasksText(runs: InterruptedRun[]): string {
  const named = runs.slice(0, MAX_NAMED_RUNS).map(describeRun).join("、");
  if (runs.length === 1) return `上次退出时「${named}」未完成，已标记中断；结果以图库实际内容为准`;
  const rest = runs.length > MAX_NAMED_RUNS ? ` 等 ${runs.length} 个任务` : "";
  return `上次退出时有 ${runs.length} 个任务未完成、已标记中断：${named}${rest}；结果以图库实际内容为准`;
}

function describeRun({ type, progressDone, progressTotal }: InterruptedRun): string {
  return taskTypeLabel(type) + (progressTotal ? `（进行到 ${progressDone ?? 0}/${progressTotal}）` : "");
}
