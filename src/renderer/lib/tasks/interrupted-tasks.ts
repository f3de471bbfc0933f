/*
 * Asks for the runs that were cut off, drops those that resume by themselves and puts the rest
 * into one info toast. A module-level flag, shared by all calls, keeps a second toast from
 * appearing.
 */
import { invokeLocal } from "@renderer/lib/requests/invoke";
import { resumesByItself, taskTypeLabel } from "@renderer/stores/task-core";
import { toastInfo } from "@renderer/stores/toast-store";
import type { TaskRunRecord } from "@shared/types";

type InterruptedRun = Pick<TaskRunRecord, "type" | "progressDone" | "progressTotal">;

const MAX_NAMED_RUNS = 3;

let announced = false;

/** Tells the user, once per page load, of the tasks of this machine that the last exit cut off. */
export async function announceInterruptedTasks(): Promise<void> {
  // A failed request counts as no runs. The flag then stays unset, so a later call may still
  // announce them.
  const interrupted = await invokeLocal("tasks:startup-interrupted").catch(() => []);
  const runs = interrupted.filter((run) => !resumesByItself(run));
  // The flag is read after the await and set with no await in between, so the first of two
  // overlapping calls wins.
  if (runs.length === 0 || announced) return;
  announced = true;
  toastInfo(interruptedTasksText(runs));
}

export function interruptedTasksText(runs: InterruptedRun[]): string {
  const named = runs.slice(0, MAX_NAMED_RUNS).map(describeRun).join("、");
  const rest = runs.length > MAX_NAMED_RUNS ? ` 等 ${runs.length} 个任务` : "";
  return `上次退出时没有做完：${named}${rest}。如需继续，请重新开始`;
}

function describeRun({ type, progressDone, progressTotal }: InterruptedRun): string {
  // With 3 of 10 done, 7 are left. Null counts as 0, so a run without a total gets its label
  // alone.
  const left = (progressTotal ?? 0) - (progressDone ?? 0);
  const unit = type === "risk-import" ? "条" : "张";
  return taskTypeLabel(type) + (left > 0 ? `（${progressTotal} ${unit}中还有 ${left} ${unit}未完成）` : "");
}
