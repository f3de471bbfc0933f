/*
 * Creates the table of task runs, indexed by their last update. The default fills updated_at on
 * insert alone, so an UPDATE has to set it, or the index keeps the old time.
 */
import type { Migration } from "./migration";

export const taskRuns: Migration = {
  version: "0015_task_runs",
  sql: `
    CREATE TABLE task_runs (
      id TEXT PRIMARY KEY,
      type TEXT NOT NULL,
      status TEXT NOT NULL CHECK (status IN ('running', 'finished', 'failed', 'cancelled')),
      progress_done INTEGER,
      progress_total INTEGER,
      progress_message TEXT,
      summary_json TEXT,
      error_code TEXT,
      error_message TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      updated_at TEXT NOT NULL DEFAULT (datetime('now'))
    );
    CREATE INDEX idx_task_runs_updated ON task_runs(updated_at);`,
};
