/*
 * Tests the workflow page as a whole against a fake api: runs opened through the address, updates
 * emitted by hand, and a preset that is edited and saved. `openRun` queues the answers about the
 * run, so each test decides what the first and the second request find. Rows are compared by their
 * whole text, in which number, label, status, remark and buttons run together.
 */
import { installFakeApi } from "@kit/fake-api";
import { node } from "@kit/workflow";
import { holdsUnsavedWork } from "@renderer/stores/page-dirty-store";
import type { WorkflowNodeStatus, WorkflowRunStatus } from "@shared/types";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { WorkflowPage } from "./workflow-page";

const PRESET = {
  id: "w",
  name: "上新",
  nodes: [{ ...node("dedupe"), required: true }, node("infringement")],
};

function testRun(status: WorkflowRunStatus, ...states: WorkflowNodeStatus[]) {
  // The first id matches no node of the preset, which is why the visible rows start at number 2.
  const nodeIds = ["removed since", "dedupe", "infringement"];
  // `states` belongs to the ids from the second on. The first reads `states[-1]`, which is
  // undefined and so becomes "done", as does any state left out. Each state carries an error, so a
  // row that is not failed proves that it hides it.
  const nodeStates = nodeIds.map((nodeId, at) => ({
    nodeId,
    status: states[at - 1] ?? "done",
    error: "坏了",
  }));
  const times = { createdAt: "", updatedAt: "" };
  return {
    id: "r",
    workflowId: "w",
    workflowName: "上新",
    sourceDir: "/in",
    runDir: "/run",
    nodes: PRESET.nodes,
    currentNodeIdx: 1,
    status,
    nodeStates,
    ...times,
  };
}

/**
 * The first answer goes to the page as it reads the address, the second to `useRun` once it has
 * subscribed. After the last one the answer is null, which leaves the record on screen alone.
 */
async function openRun(...answers: ReturnType<typeof testRun>[]) {
  const api = installFakeApi({
    "workflow:list": () => [PRESET],
    "workflow:run-list": () => [],
    "workflow:get": () => PRESET,
    "workflow:run-status": () => answers.shift() ?? null,
    "workflow:run-retry": () => {},
  });
  // Must be set before the render, because the page reads the address only when it mounts.
  window.location.hash = "/workflow?runId=r";
  await act(async () => render(<WorkflowPage />));
  return api;
}

const rows = () => screen.getAllByRole("listitem").map((row) => row.textContent);

it("follows its own run, and offers only what the run would accept", async () => {
  const api = await openRun(testRun("waiting", "waiting", "pending"));
  const announce = (run: ReturnType<typeof testRun>) => act(() => api.emit("workflow:run-updated", run));

  // Only the id differs from the run on screen, so a view that did not compare ids would show
  // every node as done.
  announce({ ...testRun("done"), id: "another" });
  expect(rows()).toEqual(["2去重待决策进入决策", "3侵权自检等待"]);

  announce(testRun("waiting", "done", "waiting"));
  // The second node is not required, so it can be skipped, unlike the first one above.
  expect(rows()).toEqual(["2去重完成", "3侵权自检待决策进入决策跳过"]);

  announce(testRun("cancelled", "done", "waiting"));
  // The row still says that it waits, but its buttons and the one that cancels the run are gone.
  expect([rows()[1], screen.queryByText("取消运行")]).toEqual(["3侵权自检待决策", null]);
});

it("shows an end that came before it was listening", async () => {
  // No update is emitted here: the page opens with the running record, and only the second request
  // can reveal the failure.
  const api = await openRun(testRun("running", "running", "pending"), testRun("failed", "failed", "pending"));
  expect(rows()[0]).toBe("2去重失败坏了重跑节点");

  await act(async () => fireEvent.click(screen.getByText("重跑节点")));
  expect(api.sent("workflow:run-retry")).toEqual([{ runId: "r", nodeId: "dedupe" }]);
});

it("says which images a finished run has left behind", async () => {
  const done = testRun("done");
  // Index 1 is the dedupe node, hence step 2 in the message.
  Object.assign(done.nodeStates[1]!, { leftBehind: [{ file: "大.png", error: "太大" }] });
  await openRun(done);

  expect(screen.getByRole("note").textContent).toBe(
    "1 张图片未能处理，没有进入后续步骤第 2 步（去重）大.png：太大",
  );
});

it("shows no shop of another library as chosen, and takes the same ids for a choice in this one", async () => {
  // The ids equal those of the local shop and category below, so `hostUrl` alone marks them as
  // belonging elsewhere.
  const crop = node("convert", { storeId: 1, categoryId: 1, hostUrl: "http://host:5231" });
  const api = installFakeApi({
    "workflow:list": () => [{ ...PRESET, nodes: [crop] }],
    "workflow:run-list": () => [],
    "workflow:save": () => PRESET,
    "stores:list": () => [{ id: 1, name: "一店", code: "A" }],
    "categories:list": () => [{ id: 1, name: "地毯", code: "T" }],
  });
  window.location.hash = "/workflow";
  await act(async () => render(<WorkflowPage />));
  const click = (text: string) => act(async () => fireEvent.click(screen.getByText(text)));
  await click("编辑");
  await click("配置");
  expect(screen.getByLabelText("店铺")).toHaveProperty("value", "");

  for (const list of ["店铺", "品类"])
    await act(async () => fireEvent.change(screen.getByLabelText(list), { target: { value: "1" } }));
  expect(holdsUnsavedWork()).toBe(true);
  await click("保存");
  expect(holdsUnsavedWork()).toBe(false);

  // The ids are the same numbers as before the choice; what tells the difference is that `hostUrl`
  // is now undefined.
  const config = { storeId: 1, categoryId: 1, groupId: undefined, hostUrl: undefined };
  expect(api.sent("workflow:save")).toMatchObject([{ nodes: [{ config }] }]);
});
