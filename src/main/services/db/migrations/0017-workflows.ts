/*
 * Creates workflows and their runs. A run's workflow_id is no foreign key, so deleting a workflow
 * leaves its runs in place. The index finds the runs of one workflow in order of updated_at, which
 * the default sets on insert alone, so an UPDATE has to set it.
 */
import type { Migration } from "./migration";

export const workflows: Migration = {
  version: "0017_workflows",
  sql: `
    CREATE TABLE workflows (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL,
      nodes TEXT NOT NULL,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      updated_at TEXT NOT NULL DEFAULT (datetime('now'))
    );

    CREATE TABLE workflow_runs (
      id TEXT PRIMARY KEY,
      workflow_id TEXT NOT NULL,
      status TEXT NOT NULL CHECK (status IN ('running', 'waiting', 'done', 'failed', 'cancelled')),
      source_dir TEXT NOT NULL,
      run_dir TEXT NOT NULL,
      current_node_idx INTEGER NOT NULL DEFAULT 0,
      node_states TEXT NOT NULL,
      error TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      updated_at TEXT NOT NULL DEFAULT (datetime('now')),
      finished_at TEXT
    );
    CREATE INDEX idx_workflow_runs_workflow ON workflow_runs(workflow_id, updated_at);`,
};
