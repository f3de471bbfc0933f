/*
 * Drives whole workflow runs through the IPC channels and compares the stored outcome, the files
 * on disk and the error messages. The tests share the one workflowEngine, so each begins with a
 * fresh database, newly registered handlers and an engine whose memory has been replaced. An
 * outline such as "failed: done failed" gives the status of the run and then that of each node in
 * chain order. The second group stops at nodes that wait for a decision, and imitates a process
 * that ended by editing the stored run and calling restart.
 */
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { openTestDb } from "@kit/db";
import { makeImages } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { request, testShell } from "@kit/shell";
import { occupyLane } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import { node, outline, workflows } from "@kit/workflow";
import { taskManager } from "@main/services/task";
import type { WorkflowModuleId } from "@shared/types";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { WorkflowEngine, workflowEngine } from "./engine";
import { registerWorkflowIpc } from "./ipc";
import { workflowStore } from "./repository";

const { start, settled, run, decide, retry } = workflows(request);
/**
 * The custom target lets convert run without a store or category; a bare node("convert") fails
 * when its turn comes, which several tests use.
 */
const CROP = node("convert", { customTarget: { width: 8, height: 8 } });
let source: string;

// The database has to be open before restart, which reads the unfinished runs from it. As restart
// also swaps the listeners, the forwarding that registerWorkflowIpc has just subscribed is dropped
// again.
beforeEach(async () => {
  openTestDb();
  registerWorkflowIpc();
  restart();
  source = tempDir();
  await makeImages(source, 1);
});

describe("a run", () => {
  it("announces every change after storing it, and passes over optional nodes that were left out", async () => {
    const announced: string[] = [];
    // Subscribed first and so called first: the listener after it hears of changes only if the
    // engine catches this error.
    workflowEngine.on("run-updated", () => {
      throw new Error("a listener's own trouble");
    });
    // Reads the run back from the store instead of using the announced object, so a change
    // announced before it was stored would show the old outline.
    workflowEngine.on("run-updated", ({ id }) => announced.push(outline(workflowStore.getRun(id)!)));

    // Both nodes are on the skip list, but convert is required and runs all the same.
    const done = await run(source, [node("superres"), { ...CROP, required: true }], ["superres", "convert"]);

    expect(announced).toEqual([
      "running: skipped pending",
      "running: skipped running",
      "running: skipped done",
      "done: skipped done",
    ]);
    expect(basename(done.runDir)).toMatch(/^\d{8}-\d{6}-去重___入库$/);
    // The number is the node's place in the chain, so convert is 02 although nothing ran before
    // it.
    expect(listFiles(done.runDir)).toEqual(["02-convert/design-0001.png"]);
    expect(done.finishedAt).toMatch(/Z$/);
  });

  it("has a folder of its own even in the same second as another, and is done at once without nodes", async () => {
    // Only Date is frozen; real timers keep working for the waits. Months count from 0, so 2 is
    // March and the folder name starts with 20250307-090501.
    vi.useFakeTimers({ toFake: ["Date"], now: new Date(2025, 2, 7, 9, 5, 1), advanceTimeDelta: 0 });
    onTestFinished(() => void vi.useRealTimers());
    const ids = await Promise.all([start(source, []), start(source, [])]);
    const runs = await Promise.all(ids.map(settled));

    // Sorted, because either of the two starts may be the one that gets the plain name.
    expect(runs.map(({ status, runDir }) => `${status} ${basename(runDir)}`).sort()).toEqual([
      "done 20250307-090501-去重___入库",
      "done 20250307-090501-去重___入库-2",
    ]);
  });

  it("takes its task with it when it is cancelled, and starts no other node", async () => {
    const release = await occupyLane();
    const runId = await start(source, [node("compress"), CROP]);
    await taskIsQueued();
    await request("workflow:run-cancel", { runId });
    await release();

    // Polled, because cancelRun stores "cancelled" at once, while the node's own state turns to
    // failed later.
    await expect.poll(async () => outline(await settled(runId))).toBe("cancelled: failed pending");
    await expect(retry(runId, "convert")).rejects.toThrow("运行状态不可重跑节点: cancelled");
  });

  it("is done when the cancel could not stop its last node any more", async () => {
    // Swallows a single cancel call, so the task runs to its end and "done" replaces the
    // "cancelled" that was stored in the meantime.
    vi.spyOn(taskManager, "cancel").mockReturnValueOnce();
    const release = await occupyLane();
    const runId = await start(source, [node("compress")]);
    await taskIsQueued();
    await request("workflow:run-cancel", { runId });
    await release();

    await expect.poll(async () => outline(await settled(runId))).toBe("done: done");
  });

  it("stays done when it is cancelled too late", async () => {
    const { id: runId } = await run(source, [CROP]);
    await request("workflow:run-cancel", { runId });
    expect(outline(await settled(runId))).toBe("done: done");
  });

  it("starts no node once the shutdown has begun, and goes on from there at the next start", async () => {
    const release = await occupyLane();
    const runId = await start(source, [node("compress"), CROP]);
    await taskIsQueued();
    // The compress task is already submitted and may finish; it is convert that finds the engine
    // stopping and is marked failed.
    workflowEngine.stop();
    await release();
    expect(outline(await settled(runId))).toBe("failed: done failed");

    // Also sets isStopping back to false, without which the retry could start no node.
    restart();
    expect(outline(await retry(runId, "convert"))).toBe("done: done done");
  });

  it("retries a node with its mended configuration, in an empty folder", async () => {
    const failed = await run(source, [node("compress"), node("convert")]);
    expect(failed.error).toBe("convert 节点需要配置 storeId/categoryId 或 customTarget");
    // Would show up in the list of files below if the retry did not empty the node's folder first.
    writeFileSync(join(failed.runDir, "02-convert", "left-over.png"), "");
    await expect(retry(failed.id, "compress")).rejects.toThrow("节点不在失败状态: done");

    // The preset keeps the same chain of nodes and only convert's configuration changes, so the
    // retry takes the new configuration.
    await request("workflow:save", { id: failed.workflowId, name: "改过", nodes: [node("compress"), CROP] });
    const done = await retry(failed.id, "convert");

    expect(done).not.toHaveProperty("error");
    expect(listFiles(done.runDir)).toEqual(["01-compress/design-0001.png", "02-convert/design-0001.png"]);
  });

  it("fails at a module that does not exist, and lets no module name a path", async () => {
    // Every plain object inherits a "constructor" property, so a bare lookup by module name would
    // find something that is no adapter.
    const unknown = (name: string) => [node(name as WorkflowModuleId)];
    expect((await run(source, unknown("constructor"))).error).toBe("未实现的节点适配器: constructor");
    await expect(start(source, unknown("/../../.."))).rejects.toMatchObject({ code: "E_PARAM" });

    // Written straight to the store, past the check in saveWorkflow. The run then starts, and
    // fails when the node's folder is to be created.
    const { id } = workflowStore.createWorkflow("旧的", unknown("/../.."));
    const { runId } = await request("workflow:run-start", { workflowId: id, sourceDir: source });
    expect((await settled(runId)).error).toBe("节点类型不合法: /../..");
    // One folder each for the "constructor" run and the old preset's; the start that was refused
    // left none.
    expect(readdirSync(runsRoot())).toHaveLength(2);
  });
});

describe("a waiting run", () => {
  beforeEach(() => useTinyModel());

  it("takes one decision only, and only for the node that waits", async () => {
    const waiting = await run(source, [node("dedupe"), CROP, node("import")]);
    const skip = (nodeId: string) => request("workflow:run-skip", { runId: waiting.id, nodeId });
    await expect(decide(waiting, "convert")).rejects.toThrow("节点不在待决策状态: pending");
    await expect(decide(waiting, "other")).rejects.toThrow("节点不存在: other");
    await expect(skip("import")).rejects.toThrow("必选节点不可跳过");
    // A node that is still pending can be skipped ahead of its turn, and dedupe goes on waiting.
    await skip("convert");
    expect(outline(await settled(waiting.id))).toBe("waiting: waiting skipped pending");

    // Not awaited yet: the second decision has to arrive while the first is being carried out and
    // the node is "running".
    const first = decide(waiting, "dedupe");
    await expect(decide(waiting, "dedupe")).rejects.toThrow("节点不在待决策状态: running");
    expect(outline(await first)).toBe("failed: done skipped failed");
  });

  it("waits again after a restart, and hands on the input of a skipped node", async () => {
    const { id: runId } = await run(source, [node("compress"), node("dedupe"), CROP]);
    restart();
    await request("workflow:run-skip", { runId, nodeId: "dedupe" });

    const { runDir } = await settled(runId);
    // Convert worked on the output of compress, and its folder keeps number 03 although node 2
    // wrote no file.
    expect(listFiles(runDir)).toEqual(["01-compress/design-0001.png", "03-convert/design-0001.png"]);
  });

  it("can be retried when the process ended while it carried out the decision", async () => {
    const { id, nodeStates } = await run(source, [node("dedupe")]);
    // The run stays "waiting" while its node is "running". With no node left waiting, recovery
    // marks the run as interrupted instead of offering the decision again.
    workflowStore.updateRun(id, { nodeStates: [{ ...nodeStates[0]!, status: "running" }] });
    restart();

    expect((await settled(id)).error).toBe("进程退出导致任务中断");
    expect(outline(await retry(id, "dedupe"))).toBe("waiting: waiting");
  });

  it.each(["waiting", "running"] as const)(
    "goes on at the next node when the process ended just after the decision, the run stored as %s",
    async (status) => {
      const waiting = await run(source, [node("dedupe"), node("superres"), CROP], ["superres"]);
      const { id, nodeStates } = await decide(waiting, "dedupe");
      // Puts only the third state back to pending, in a copy. The stored index 0 is out of date on
      // purpose: recovery goes by the first unfinished state, so it is convert that fails, not
      // dedupe.
      const cutOff = nodeStates.with(2, { nodeId: "convert", status: "pending" });
      workflowStore.updateRun(id, { status, currentNodeIdx: 0, nodeStates: cutOff });
      restart();

      expect(outline(await settled(id))).toBe("failed: done skipped failed");
      expect(outline(await retry(id, "convert"))).toBe("done: done skipped done");
    },
  );

  it("is done when the process ended just after the last node's decision", async () => {
    const { id } = await decide(await run(source, [node("dedupe")]), "dedupe");
    // Only the run's status is put back; its one node is done, so recovery finds nothing
    // unfinished and completes the run.
    workflowStore.updateRun(id, { status: "waiting" });
    restart();

    expect(outline(await settled(id))).toBe("done: done");
  });

  it("goes on with the chain that it began with, whatever becomes of its preset", async () => {
    const waiting = await run(source, [node("dedupe"), CROP]);
    // In this edited preset the second node is dedupe, so the 02-convert folder below can only
    // come from the nodes stored with the run.
    const nodes = [node("compress"), node("dedupe")];
    await request("workflow:save", { id: waiting.workflowId, name: "改过", nodes });
    await expect(request("workflow:delete", { id: waiting.workflowId })).rejects.toThrow("运行没有结束");
    restart();

    const { runDir } = await decide(waiting, "dedupe");

    expect(listFiles(runDir)).toEqual(["01-dedupe/design-0001.png", "02-convert/design-0001.png"]);
  });

  it("takes no decision after it was cancelled", async () => {
    const waiting = await run(source, [node("dedupe"), CROP]);
    await request("workflow:run-cancel", { runId: waiting.id });
    await expect(decide(waiting, "dedupe")).rejects.toMatchObject({ code: "E_NOT_FOUND" });
  });

  // The run's source lies inside "old-source", which must therefore survive although no run owns
  // that folder.
  it("keeps its folder and its source when twenty newer folders push the old ones out, as a failed one does", async () => {
    const inOldRun = join(runsRoot(), "old-source", "01-compress");
    await makeImages(inOldRun, 1);
    const { runDir } = await run(inOldRun, [node("dedupe")]);
    const failed = await run(source, [node("compress"), node("convert")]);
    // With the folder of the run started below, these 19 make up the twenty newest. The four set
    // back to 1970 fall outside: "old" goes, and the three resumable ones stay, 23 in all.
    const newer = Array.from({ length: 19 }, (_, number) => `newer-${number}`);
    for (const name of [...newer, "old"]) mkdirSync(join(runsRoot(), name));
    const resumable = ["old-source", basename(runDir), basename(failed.runDir)];
    for (const name of ["old", ...resumable]) utimesSync(join(runsRoot(), name), 1, 1);

    const newest = await run(source, []);

    const kept = [...newer, ...resumable, basename(newest.runDir)];
    expect(readdirSync(runsRoot()).sort()).toEqual(kept.sort());
  });
});

/** Forgets all that the engine holds in memory, and starts it as the application does. */
function restart(): void {
  // Takes the fields of a new engine but not its host, whose closures would still point at the
  // discarded instance. The host of workflowEngine reads the fields through "this" and so sees the
  // replaced ones.
  const { activeRuns, listeners, isStopping } = new WorkflowEngine() as unknown as Record<string, unknown>;
  Object.assign(workflowEngine, { activeRuns, listeners, isStopping });
  workflowEngine.recoverUnfinishedRuns();
}

/**
 * Makes sure that the node has submitted its task before a test cancels or stops; gives up after
 * 30 seconds.
 */
function taskIsQueued(): Promise<unknown> {
  return vi.waitUntil(() => taskManager.list().some(({ type }) => type === "compress"), 30_000);
}

function runsRoot(): string {
  return join(testShell().info.userDataDir, "workflow-runs");
}
