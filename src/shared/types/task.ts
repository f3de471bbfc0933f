import type { DatabaseTime, EpochMs } from "./common";

/** No "thumbnails" task is ever submitted; the kind is reserved. */
export type TaskType =
  | "import"
  | "dedupe"
  | "export"
  | "rebuild-vectors"
  | "sync"
  | "thumbnails"
  | "superres"
  | "compress"
  | "removebg"
  | "infringement"
  | "ai-label"
  | "risk-import";

/** A task that waits in the lane is already "running"; only its progress message says that it is queued. */
export type TaskStatus = "running" | "finished" | "failed" | "cancelled";

export interface TaskProgress {
  taskId: string;
  /** With a fraction while one long item is partly done. */
  done: number;
  /** 0 when the progress cannot be measured. */
  total: number;
  message?: string;
}

/** The main process's in-memory view of a task, kept for ten minutes after its end. */
export interface TaskInfo {
  taskId: string;
  type: TaskType;
  status: TaskStatus;
  progress: TaskProgress;
  /** When the task was submitted, not when its turn came. */
  startedAt: EpochMs;
  finishedAt?: EpochMs;
  error?: string;
  /** Kept for a page that missed "task:finished". Its form depends on `type`. */
  result?: unknown;
}

/** The persisted row of a task, kept across restarts. */
export interface TaskRunRecord {
  /** The task id. */
  id: string;
  type: TaskType;
  status: TaskStatus;
  progressDone: number | null;
  progressTotal: number | null;
  progressMessage: string | null;
  /** The result of a finished task; null also for a result that JSON cannot hold. */
  summaryJson: string | null;
  /** "E_UNKNOWN" for an error without a code, "E_TASK_INTERRUPTED" for a run cut off by an exit. */
  errorCode: string | null;
  errorMessage: string | null;
  createdAt: DatabaseTime;
  updatedAt: DatabaseTime;
}
