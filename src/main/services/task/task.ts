import type { TaskType } from "@shared/types";

/** Long work. The lane runs one task at a time, so `run` has the counters and the models to itself. */
export interface Task<Result = unknown> {
  readonly type: TaskType;
  /** It calls `ctx.letOthersPass`, so short writes wait for that instead of being refused at once. */
  readonly isPatient?: boolean;
  run(ctx: TaskContext): Promise<Result>;
}

export interface TaskContext {
  readonly taskId: string;
  /** Every call is an event to the pages. A `total` of 0 shows the message without a percentage. */
  progress(done: number, total: number, message?: string): void;
  /**
   * How many of the user's items are done for good, which the next start reports after an exit has cut the
   * task off. To be called where `progress` counts something else: 300 hashed files are none archived.
   */
  completed(done: number, total: number): void;
  throwIfCancelled(): void;
  isCancelled(): boolean;
  /**
   * For a run of hours that goes on where it was: while other tasks or short writes wait, it throws. The task then
   * queues up behind them, and `run` is called again in its turn.
   */
  letOthersPass(): void;
}

/** Ends a turn, not the run. */
export class TurnEndedError extends Error {}

/** Ends a run as "cancelled"; every other error ends it as "failed". */
export class TaskCancelledError extends Error {
  override readonly name = "TaskCancelledError";

  constructor() {
    super("任务已取消");
  }
}

/** For work below a task, which is given the task's `isCancelled` or, outside the lane, nothing. */
export function throwIfCancelled(isCancelled?: () => boolean): void {
  if (isCancelled?.()) throw new TaskCancelledError();
}
