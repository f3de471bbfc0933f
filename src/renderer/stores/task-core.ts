// The rules by which task events and task lists become the page's picture of the tasks.

import { cloudFailuresOf } from "@shared/infringement-groups";
import type {
  ImportSummary,
  InfringementSummary,
  TaskInfo,
  TaskProgress,
  TaskRunRecord,
  TaskStatus,
  TaskType,
} from "@shared/types";

export interface TrackedTask extends Omit<TaskInfo, "type"> {
  /** Any text: an event may carry none, and a host may run kinds that this version lacks. */
  type: string;
  /** This window has asked it to stop. It runs on to its next checkpoint, which can be seconds away. */
  isCancelling?: boolean;
}

export interface TaskMaps {
  tasks: Record<string, TrackedTask>;
  results: Record<string, unknown>;
}

const UNKNOWN_TASK_TYPE = "unknown";

const TASK_TYPE_LABELS: Record<string, string> = {
  import: "入库",
  dedupe: "去重",
  export: "导出",
  "rebuild-vectors": "重新识别图库",
  sync: "同步盘点",
  thumbnails: "缩略图",
  superres: "高清放大",
  compress: "压缩",
  removebg: "抠图",
  infringement: "侵权自检",
  "ai-label": "AI 打标",
  "risk-import": "风险数据包导入",
  unknown: "后台",
} satisfies Record<TaskType | typeof UNKNOWN_TASK_TYPE, string>;

export function taskTypeLabel(type: unknown): string {
  const name = usableType(type);
  return TASK_TYPE_LABELS[name] ?? name;
}

function usableType(type: unknown): string {
  return typeof type === "string" && type.trim() ? type : UNKNOWN_TASK_TYPE;
}

type TerminalStatus = Exclude<TaskStatus, "running">;

function isTerminalTaskStatus(status: TaskStatus): status is TerminalStatus {
  return status !== "running";
}

export interface TaskEnd {
  status: TerminalStatus;
  type?: string;
  error?: string;
  result?: unknown;
}

export function terminalToastText(end: TaskEnd): string {
  const { status, type, error } = end;
  const failures = failureCount(end);
  const cancelled = cancelledCount(end);
  if (cancelled > 0)
    return `入库任务已取消，${cancelled} 张未入库${failures > 0 ? `，另有 ${failures} 张失败` : ""}`;
  if (failures > 0)
    return `${taskTypeLabel(type)}任务已完成，${failures} ${type === "risk-import" ? "条" : "张"}失败`;
  if (status === "failed") return `${taskTypeLabel(type)}任务失败：${error || "未知错误"}`;
  return `${taskTypeLabel(type)}任务${status === "finished" ? "已完成" : "已取消"}`;
}

/** Where the results of the different tasks report what went wrong. */
interface Failures {
  /** A list, but only a number after a rebuild of the vectors. */
  failed?: unknown[] | number;
  /** The passes after an export. */
  superResFailed?: number;
  compressFailed?: number;
  /** The records of a risk package that could not be written. */
  skipped?: unknown[];
}

/** A task finishes even when every one of its items has failed. */
export function failureCount({ type, result }: TaskEnd): number {
  const { failed = 0, superResFailed = 0, compressFailed = 0, skipped = [] } = (result ?? {}) as Failures;
  if (type === "risk-import") return skipped.length;
  const unchecked =
    type === "infringement" && result ? cloudFailuresOf(result as InfringementSummary).length : 0;
  // One file may have failed both passes.
  return (
    (Array.isArray(failed) ? failed.length : failed) + Math.max(superResFailed, compressFailed) + unchecked
  );
}

/** An import that is cancelled while it copies finishes, so that its summary can be shown. */
export function cancelledCount({ type, result }: TaskEnd): number {
  return (type === "import" && (result as ImportSummary | undefined)?.cancelled) || 0;
}

/** The next start goes on with the library's recognition where an exit has cut it off. */
export function resumesByItself({ type }: { type: string }): boolean {
  return type === "rebuild-vectors";
}

export function newRunningTask(taskId: string, type: unknown, now: number): TrackedTask {
  return {
    taskId,
    type: usableType(type),
    status: "running",
    progress: { taskId, done: 0, total: 0 },
    startedAt: now,
  };
}

export interface TerminalEvent extends TaskEnd {
  taskId: string;
  now: number;
}

/** Adds the task to `notified`. */
export function applyTerminalEvent(
  maps: TaskMaps,
  { taskId, type, status, result, error, now }: TerminalEvent,
  notified: Set<string>,
): TaskMaps & { shouldNotify: boolean } {
  const held = maps.tasks[taskId] ?? newRunningTask(taskId, type, now);
  const shouldNotify = !notified.has(taskId);
  notified.add(taskId);
  return {
    tasks: { ...maps.tasks, [taskId]: { ...held, status, finishedAt: now, error: error ?? held.error } },
    results: result === undefined ? { ...maps.results } : { ...maps.results, [taskId]: result },
    shouldNotify,
  };
}

export type EndedTask = TaskInfo & { status: TerminalStatus };

/**
 * How a task has ended that its list no longer holds: a host forgets its tasks when it is restarted, and ten
 * minutes after their end, which a partner that was cut off has missed.
 */
export function endFromHistory(task: TrackedTask, history: readonly TaskRunRecord[]): EndedTask {
  const ended = { ...task, type: task.type as TaskType, finishedAt: Date.now() };
  const record = history.find(({ id }) => id === task.taskId);
  if (record?.status === "cancelled") return { ...ended, status: "cancelled" };
  if (record?.status === "finished" && record.summaryJson) {
    return { ...ended, status: "finished", result: JSON.parse(record.summaryJson) };
  }
  return { ...ended, status: "failed", error: lossOf(record) };
}

function lossOf(record: TaskRunRecord | undefined): string {
  if (record?.errorCode === "E_TASK_INTERRUPTED") return "主机中途重启，任务没有做完，请检查后重试";
  if (record?.status === "failed" && record.errorMessage) return record.errorMessage;
  return "主机上已找不到这个任务的结果，请检查后重试";
}

export interface SnapshotMergeResult extends TaskMaps {
  changed: boolean;
  /** Tasks that had ended before the page first heard of them. */
  recovered: string[];
  /** Tasks that were running here and have ended in the list. */
  transitions: EndedTask[];
  terminalIds: string[];
}

/** Adds the ended tasks to `seenTerminal`, which keeps a later list from bringing a removed one back. */
export function mergeTaskSnapshot(
  maps: TaskMaps,
  list: TaskInfo[],
  seenTerminal: Set<string>,
): SnapshotMergeResult {
  const tasks = { ...maps.tasks };
  const results = { ...maps.results };
  const recovered: string[] = [];
  const transitions: EndedTask[] = [];

  for (const entry of list) {
    const { taskId, status, progress, result } = entry;
    const held = tasks[taskId];
    if (held ? isTerminalTaskStatus(held.status) : seenTerminal.has(taskId)) continue;

    if (isTerminalTaskStatus(status)) {
      tasks[taskId] = entry;
      if (result !== undefined) results[taskId] = result;
      seenTerminal.add(taskId);
      if (held) transitions.push({ ...entry, status });
      else recovered.push(taskId);
    } else if (!held) {
      tasks[taskId] = entry;
    } else if (!isSameProgress(held.progress, progress)) {
      tasks[taskId] = { ...held, progress };
    }
  }

  const changed = list.some(({ taskId }) => tasks[taskId] !== maps.tasks[taskId]);
  const terminalIds = [...recovered, ...transitions.map((task) => task.taskId)];
  return { tasks, results, changed, recovered, transitions, terminalIds };
}

function isSameProgress(a: TaskProgress, b: TaskProgress): boolean {
  return a.done === b.done && a.total === b.total && a.message === b.message;
}

export function runningTaskCount(tasks: TaskMaps["tasks"]): number {
  return runningTasks(tasks).length;
}

export function runningTasks(tasks: TaskMaps["tasks"]): TrackedTask[] {
  return Object.values(tasks).filter((task) => task.status === "running");
}

/** The whole percentage that these tasks have done together, or null when none can be measured. */
export function percentDone(tasks: TrackedTask[]): number | null {
  const done = tasks.reduce((sum, task) => sum + task.progress.done, 0);
  const total = tasks.reduce((sum, task) => sum + task.progress.total, 0);
  return total > 0 ? Math.round((done / total) * 100) : null;
}
