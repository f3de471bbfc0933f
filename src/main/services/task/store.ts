// The history of the lane. It is a secondary record, so nothing here ever fails: a lost write is overwritten
// by the task's next one, or marked as interrupted at the next start.
import { dbService } from "@main/services/db";
import { type AppErrorCode, errorCode, errorMessage } from "@shared/errors";
import type { TaskProgress, TaskRunRecord, TaskStatus, TaskType } from "@shared/types";

/**
 * Shared by the queries of `markStaleRuns` and `taskHistory`. The aliases turn the column names
 * into the keys of `TaskRunRecord`, so rows are returned without mapping; the summary stays JSON
 * text.
 */
const RECORD_COLUMNS = `
  id, type, status, progress_done AS progressDone, progress_total AS progressTotal,
  progress_message AS progressMessage, summary_json AS summaryJson, error_code AS errorCode,
  error_message AS errorMessage, created_at AS createdAt, updated_at AS updatedAt`;

/** Of each type. */
const KEPT_SUMMARIES = 20;

/**
 * Keeps one row per id: the first call inserts it, later ones overwrite it but leave `type` and
 * `created_at` as they were. Values are replaced, not merged, so a null `progress` clears the
 * stored counters.
 */
export function persistTask(
  id: string,
  type: TaskType,
  status: TaskStatus,
  progress: Omit<TaskProgress, "taskId"> | null,
  result?: unknown,
  error?: unknown,
): void {
  const hasFailed = status === "failed";
  // The summary has its own `attempt`, so a result that cannot be serialised, such as a circular
  // one, costs the summary and not the whole row.
  const row = {
    id,
    type,
    status,
    done: progress?.done ?? null,
    total: progress?.total ?? null,
    message: progress?.message ?? null,
    summary: result == null ? null : attempt(() => JSON.stringify(result)),
    errorCode: hasFailed ? errorCode(error) : null,
    errorMessage: hasFailed ? errorMessage(error) : null,
  };
  attempt(() =>
    dbService.connection
      .prepare(`
        INSERT INTO task_runs (id, type, status, progress_done, progress_total, progress_message,
                               summary_json, error_code, error_message)
        VALUES (@id, @type, @status, @done, @total, @message, @summary, @errorCode, @errorMessage)
        ON CONFLICT (id) DO UPDATE SET
          status = @status, progress_done = @done, progress_total = @total, progress_message = @message,
          summary_json = @summary, error_code = @errorCode, error_message = @errorMessage,
          updated_at = datetime('now')`)
      .run(row),
  );
  // Without a new summary their number cannot have grown, so there is nothing to trim.
  if (row.summary !== null) attempt(() => dropOldSummaries(type));
}

/** A summary may name thousands of pictures, and only the latest are ever read. */
function dropOldSummaries(type: TaskType): void {
  // The rows stay and lose just their summary: of 23, the three oldest are cleared. `updated_at`
  // is left alone, or old runs would move to the top of the history.
  dbService.connection
    .prepare<{ type: TaskType; kept: number }>(`
      UPDATE task_runs SET summary_json = NULL
      WHERE type = @type AND summary_json IS NOT NULL AND id NOT IN (
        SELECT id FROM task_runs WHERE type = @type AND summary_json IS NOT NULL
        ORDER BY updated_at DESC, id DESC LIMIT @kept)`)
    .run({ type, kept: KEPT_SUMMARIES });
}

/** Marks the runs left "running" as interrupted, and gives them as they were before. */
export function markStaleRuns(liveTaskIds: readonly string[] = []): TaskRunRecord[] {
  // The ids travel as one JSON array, so a single placeholder takes any number of them. An empty
  // array excludes nothing, and every running row counts as stale.
  const marked = attempt(() => {
    const { connection } = dbService;
    // Read before the update, so that the returned records still show "running" and their last
    // progress.
    const stale = connection
      .prepare<[string], TaskRunRecord>(`
        SELECT ${RECORD_COLUMNS} FROM task_runs
        WHERE status = 'running' AND id NOT IN (SELECT value FROM json_each(?))`)
      .all(JSON.stringify(liveTaskIds));
    if (stale.length === 0) return stale;

    connection
      .prepare<[AppErrorCode, string, string]>(`
        UPDATE task_runs SET status = 'failed', error_code = ?, error_message = ?, updated_at = datetime('now')
        WHERE id IN (SELECT value FROM json_each(?))`)
      .run("E_TASK_INTERRUPTED", "应用退出导致任务中断", JSON.stringify(stale.map(({ id }) => id)));
    return stale;
  });
  return marked ?? [];
}

export function taskHistory(limit = 50): TaskRunRecord[] {
  const runs = attempt(() =>
    dbService.connection
      .prepare<[number], TaskRunRecord>(
        `SELECT ${RECORD_COLUMNS} FROM task_runs ORDER BY updated_at DESC, id DESC LIMIT ?`,
      )
      .all(limit),
  );
  return runs ?? [];
}

/**
 * Gives null when no finished run has a summary, and also when the query or the parsing fails.
 * `Summary` is the caller's claim about the shape; nothing checks it here.
 */
export function lastFinishedSummary<Summary>(type: TaskType): Summary | null {
  return attempt(() => {
    const json = dbService.connection
      .prepare<[TaskType], string>(`
        SELECT summary_json FROM task_runs
        WHERE type = ? AND status = 'finished' AND summary_json IS NOT NULL
        ORDER BY updated_at DESC, id DESC LIMIT 1`)
      .pluck()
      .get(type);
    return json === undefined ? null : JSON.parse(json);
  });
}

/**
 * Turns a throw or an undefined result into null. The operation must be synchronous, since the
 * rejection of a returned promise would escape this `catch`.
 */
function attempt<T>(operation: () => T): T | null {
  try {
    return operation() ?? null;
  } catch {
    return null;
  }
}
