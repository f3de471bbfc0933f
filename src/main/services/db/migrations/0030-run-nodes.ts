import type { Migration } from "./migration";

/** A run goes on with the chain that it began with, whatever becomes of its preset. */
export const runNodes: Migration = {
  version: "0030_run_nodes",
  sql: "ALTER TABLE workflow_runs ADD COLUMN nodes TEXT;",
};
