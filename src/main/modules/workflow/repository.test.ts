/*
 * Checks the store against a fresh test database: how a patch changes a run, and which runs the
 * lists return in which order. The second test inserts its rows by SQL, to set the change times
 * and to plant damaged JSON.
 */
import { openTestDb } from "@kit/db";
import { expect, it } from "vitest";
import { WorkflowStore } from "./repository";

it("applies each field of a run's patch by its own rule", () => {
  const store = new WorkflowStore(openTestDb());
  const workflow = store.createWorkflow("入库", []);
  const { id } = store.createRun(workflow, "/source", "/run", [{ nodeId: "a", status: "pending" }]);
  const ended = {
    status: "failed",
    currentNodeIdx: 2,
    error: "坏了",
    finishedAt: "2026-01-01T00:00:00.000Z",
  } as const;
  store.updateRun(id, ended);

  // A null finish time is ignored, and the fields that the patch leaves out keep their values.
  expect(store.updateRun(id, { finishedAt: null })).toMatchObject({
    ...ended,
    nodeStates: [{ nodeId: "a" }],
  });
  expect(store.updateRun(id, { error: null })).not.toHaveProperty("error");
  expect(() => store.updateRun("gone", {})).toThrow("运行记录不存在: gone");
});

it("lists runs by their last change, under the present name of a preset that still exists", () => {
  const db = openTestDb();
  // Neither the object in w's nodes nor the cut-off "[" is a list; both are read as []. The run
  // "orphan" has the latest change but no preset, so no list shows it.
  db.connection.exec(`
    INSERT INTO workflows (id, name, nodes) VALUES ('w', '旧名', '{"not": "a list"}'), ('v', '另一个', '[]');
    INSERT INTO workflow_runs (id, workflow_id, status, source_dir, run_dir, node_states, updated_at) VALUES
      ('new', 'w', 'waiting', '', '', '[', '2026-01-03 00:00:00'),
      ('old', 'w', 'running', '', '', '[]', '2026-01-01 00:00:00'),
      ('done', 'v', 'done', '', '', '[]', '2026-01-02 00:00:00'),
      ('orphan', 'gone', 'running', '', '', '[]', '2026-01-04 00:00:00')`);
  const store = new WorkflowStore(db);
  const ids = (runs: { id: string }[]) => runs.map(({ id }) => id);

  expect(store.updateWorkflow("w", { name: "新名" })).toMatchObject({ name: "新名", nodes: [] });
  expect(ids(store.listRuns())).toEqual(["new", "done", "old"]);
  // Oldest change first, the reverse of listRuns.
  expect(ids(store.listUnfinishedRuns())).toEqual(["old", "new"]);
  expect(ids(store.listRuns("v"))).toEqual(["done"]);
  expect(store.listRuns(undefined, 1)).toMatchObject([{ workflowName: "新名", nodeStates: [] }]);
});
