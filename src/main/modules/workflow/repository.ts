// Presets and runs belong to this machine: no snapshot carries their tables, and none replaces them.

import { randomUUID } from "node:crypto";
import { storedList } from "@main/lib/stored-json";
import { type DbService, dbService } from "@main/services/db";
import type { WorkflowDef, WorkflowNodeDef, WorkflowNodeRunState, WorkflowRun } from "@shared/types";

/**
 * The rows as SQLite returns them: lists are JSON text, and a missing error is null instead of an
 * absent key.
 */
type WorkflowRow = Omit<WorkflowDef, "nodes"> & { nodes: string };
type RunRow = Omit<WorkflowRun, "nodes" | "nodeStates" | "error"> & {
  nodes: string;
  nodeStates: string;
  error: string | null;
};

/** An absent field keeps its value. Null clears the error, but never the finish time. */
export type RunPatch = Partial<
  Pick<WorkflowRun, "status" | "currentNodeIdx" | "nodes" | "nodeStates" | "finishedAt"> & {
    error: string | null;
  }
>;

const SELECT_WORKFLOWS =
  "SELECT id, name, nodes, created_at AS createdAt, updated_at AS updatedAt FROM workflows";

/** The join also hides the runs of a preset that is gone. Runs of an older version have no nodes of their own. */
const SELECT_RUNS = `
  SELECT r.id, r.workflow_id AS workflowId, w.name AS workflowName, r.status, r.source_dir AS sourceDir,
         r.run_dir AS runDir, r.current_node_idx AS currentNodeIdx, coalesce(r.nodes, w.nodes) AS nodes,
         r.node_states AS nodeStates, r.error,
         r.created_at AS createdAt, r.updated_at AS updatedAt, r.finished_at AS finishedAt
  FROM workflow_runs r JOIN workflows w ON w.id = r.workflow_id`;

/**
 * Text that is not a list is read as an empty one, so a damaged row does not make a whole listing
 * fail.
 */
function toWorkflow(row: WorkflowRow): WorkflowDef {
  return { ...row, nodes: storedList(row.nodes) };
}

/**
 * Leaves the error key out altogether when the column is null, so a run without an error has no
 * such property.
 */
function toRun({ error, ...row }: RunRow): WorkflowRun {
  return {
    ...row,
    nodes: storedList(row.nodes),
    nodeStates: storedList(row.nodeStates),
    ...(error !== null && { error }),
  };
}

/**
 * Creating and updating return the row as read back, with the times and defaults that the database
 * filled in. The connection is looked up on each call and never kept here.
 */
export class WorkflowStore {
  constructor(private readonly dbService: DbService) {}

  listWorkflows(): WorkflowDef[] {
    // Change times have a resolution of one second, so rowid decides between presets changed in
    // the same second: the later insert comes first.
    return this.dbService.connection
      .prepare<[], WorkflowRow>(`${SELECT_WORKFLOWS} ORDER BY updated_at DESC, rowid DESC`)
      .all()
      .map(toWorkflow);
  }

  getWorkflow(id: string): WorkflowDef | null {
    const row = this.dbService.connection
      .prepare<[string], WorkflowRow>(`${SELECT_WORKFLOWS} WHERE id = ?`)
      .get(id);
    return row ? toWorkflow(row) : null;
  }

  createWorkflow(name: string, nodes: WorkflowNodeDef[]): WorkflowDef {
    const id = randomUUID();
    this.dbService.connection
      .prepare("INSERT INTO workflows (id, name, nodes) VALUES (?, ?, ?)")
      .run(id, name, JSON.stringify(nodes));
    return this.readBackWorkflow(id);
  }

  /**
   * An absent field becomes null, which coalesce turns into the present value. An empty list is
   * still truthy and is stored as "[]", so a preset can be emptied. With an unknown id the UPDATE
   * touches no row and the read-back throws.
   */
  updateWorkflow(id: string, { name, nodes }: Partial<Pick<WorkflowDef, "name" | "nodes">>): WorkflowDef {
    this.dbService.connection
      .prepare(`
        UPDATE workflows SET name = coalesce(?, name), nodes = coalesce(?, nodes), updated_at = datetime('now')
        WHERE id = ?`)
      .run(name ?? null, nodes ? JSON.stringify(nodes) : null, id);
    return this.readBackWorkflow(id);
  }

  deleteWorkflow(id: string): void {
    this.dbService.connection.prepare("DELETE FROM workflows WHERE id = ?").run(id);
  }

  /**
   * Stores a copy of the preset's nodes with the run, so later edits of the preset leave the run's
   * chain alone. The status is "running" from the start, so a run cut off right after this is
   * found by listUnfinishedRuns.
   */
  createRun(
    { id: workflowId, nodes }: WorkflowDef,
    sourceDir: string,
    runDir: string,
    nodeStates: WorkflowNodeRunState[],
  ): WorkflowRun {
    const id = randomUUID();
    this.dbService.connection
      .prepare(`
        INSERT INTO workflow_runs (id, workflow_id, status, source_dir, run_dir, nodes, node_states)
        VALUES (?, ?, 'running', ?, ?, ?, ?)`)
      .run(id, workflowId, sourceDir, runDir, JSON.stringify(nodes), JSON.stringify(nodeStates));
    return this.readBackRun(id);
  }

  getRun(id: string): WorkflowRun | null {
    const row = this.dbService.connection.prepare<[string], RunRow>(`${SELECT_RUNS} WHERE r.id = ?`).get(id);
    return row ? toRun(row) : null;
  }

  /**
   * Without a workflowId the parameter is null and the first half of the condition lets every run
   * through. The latest change comes first, and at most 50 runs are returned unless the caller
   * sets a limit.
   */
  listRuns(workflowId?: string, limit = 50): WorkflowRun[] {
    return this.dbService.connection
      .prepare<{ workflowId: string | null; limit: number }, RunRow>(`
        ${SELECT_RUNS} WHERE @workflowId IS NULL OR r.workflow_id = @workflowId
        ORDER BY r.updated_at DESC, r.rowid DESC LIMIT @limit`)
      .all({ workflowId: workflowId ?? null, limit })
      .map(toRun);
  }

  listUnfinishedRuns(): WorkflowRun[] {
    return this.dbService.connection
      .prepare<[], RunRow>(
        `${SELECT_RUNS} WHERE r.status IN ('running', 'waiting') ORDER BY r.updated_at, r.rowid`,
      )
      .all()
      .map(toRun);
  }

  /** The folders that an unfinished run still reads, and those of a failed one, which can be retried. */
  listNeededFolders(): string[] {
    // Reads the table without the join, so runs whose preset is gone count too. The source matters
    // because it may lie in the folder of another run. UNION drops duplicates, and pluck returns
    // bare strings instead of rows.
    return this.dbService.connection
      .prepare<[], string>(`
        SELECT run_dir FROM workflow_runs WHERE status IN ('running', 'waiting', 'failed')
        UNION SELECT source_dir FROM workflow_runs WHERE status IN ('running', 'waiting', 'failed')`)
      .pluck()
      .all();
  }

  /**
   * Writes all changes in one statement, so status, states and index can't be stored half. Even an
   * empty patch renews updated_at and so moves the run up in listRuns. Throws if there is no such
   * run.
   */
  updateRun(id: string, patch: RunPatch): WorkflowRun {
    // Coalesce can't tell "leave it" from "clear it", so the error has a flag of its own. With {
    // error: null } keepsError is 0 and the column becomes null; with { finishedAt: null }
    // keepsError is 1, the error stays, and coalesce keeps the old time. An index of 0 passes
    // through ?? and is stored.
    const { status, currentNodeIdx, nodes, nodeStates, error, finishedAt } = patch;
    this.dbService.connection
      .prepare(`
        UPDATE workflow_runs SET
          status = coalesce(@status, status), current_node_idx = coalesce(@currentNodeIdx, current_node_idx),
          nodes = coalesce(@nodes, nodes), node_states = coalesce(@nodeStates, node_states), error = iif(@keepsError, error, @error),
          finished_at = coalesce(@finishedAt, finished_at), updated_at = datetime('now')
        WHERE id = @id`)
      .run({
        id,
        status: status ?? null,
        currentNodeIdx: currentNodeIdx ?? null,
        nodes: nodes ? JSON.stringify(nodes) : null,
        nodeStates: nodeStates ? JSON.stringify(nodeStates) : null,
        keepsError: Number(error === undefined),
        error: error ?? null,
        finishedAt: finishedAt ?? null,
      });
    return this.readBackRun(id);
  }

  /**
   * Removes the rows only. The folders stay on disk, but listNeededFolders no longer names them,
   * so a later clean-up may take them.
   */
  deleteRunsByWorkflow(workflowId: string): void {
    this.dbService.connection.prepare("DELETE FROM workflow_runs WHERE workflow_id = ?").run(workflowId);
  }

  private readBackWorkflow(id: string): WorkflowDef {
    const workflow = this.getWorkflow(id);
    if (!workflow) throw new Error(`工作流不存在: ${id}`);
    return workflow;
  }

  /**
   * Goes through the join of SELECT_RUNS, so it also throws for a run whose row exists but whose
   * preset has been deleted.
   */
  private readBackRun(id: string): WorkflowRun {
    const run = this.getRun(id);
    if (!run) throw new Error(`运行记录不存在: ${id}`);
    return run;
  }
}

export const workflowStore = new WorkflowStore(dbService);
