import { installFakeApi, remoteStatus, toastsShown } from "@kit/fake-api";
import { CLOUD_FAILURE_LABEL } from "@shared/infringement-groups";
import type { TaskInfo, TaskRunRecord } from "@shared/types";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { useRemoteStore } from "./remote-store";
import { newRunningTask, terminalToastText } from "./task-core";
import { useTaskStore } from "./task-store";

// The store remembers ids for the life of the page, so each test has one of its own.
let taskId = "";
beforeEach(({ task }) => {
  taskId = task.id;
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

const listed = (fields: Partial<TaskInfo> = {}): TaskInfo => ({
  ...newRunningTask(taskId, "import", 0),
  type: "import",
  ...fields,
});
const record = () => useTaskStore.getState().tasks[taskId];
const nextPoll = () => vi.advanceTimersByTimeAsync(1500);

async function start(own: TaskInfo[] = []) {
  const lists = { own, host: [] as TaskInfo[], hostHistory: [] as Partial<TaskRunRecord>[] };
  const api = installFakeApi({
    "tasks:list": () => lists.own,
    "tasks:cancel": () => {},
    "remote:refresh-snapshot": () => {},
    "remote:invoke": ({ channel }) => ({
      ok: true,
      data: channel === "tasks:history" ? lists.hostHistory : lists.host,
    }),
  });
  await useTaskStore.getState().init();
  return { api, lists };
}

async function connect(): Promise<void> {
  useRemoteStore.setState({ status: remoteStatus("remote") });
  await vi.advanceTimersByTimeAsync(0);
}

it("follows a task by its events, tells of its end once and forgets it after 30 s", async () => {
  const { api, lists } = await start();

  api.emit("task:started", { taskId, type: "import" });
  api.emit("task:progress", { taskId, done: 1, total: 4 });
  expect(record()).toMatchObject({ status: "running", progress: { done: 1, total: 4 } });

  api.emit("task:finished", { taskId, type: "import", result: 4 });
  api.emit("task:finished", { taskId, type: "import", result: 4 });
  api.emit("task:started", { taskId, type: "import" });
  lists.own = [listed()];
  await nextPoll();
  expect(useTaskStore.getState()).toMatchObject({
    tasks: { [taskId]: { status: "finished" } },
    results: { [taskId]: 4 },
  });

  lists.own = [listed({ status: "finished", result: 4 })];
  await vi.advanceTimersByTimeAsync(33_000);
  expect([useTaskStore.getState().tasks, useTaskStore.getState().results]).toEqual([{}, {}]);
  expect(toastsShown()).toEqual(["success: 入库任务已完成"]);
});

it("follows a task by the list alone, through a poll that fails", async () => {
  const { api, lists } = await start([listed()]);
  const before = useTaskStore.getState().tasks;
  api.handlers["tasks:list"] = vi.fn(() => lists.own).mockRejectedValueOnce(new Error("忙"));
  await nextPoll();
  await nextPoll();
  expect(useTaskStore.getState().tasks).toBe(before);

  lists.own = [listed({ progress: { taskId, done: 2, total: 4 } })];
  await nextPoll();
  expect(record()?.progress.done).toBe(2);

  lists.own = [listed({ status: "failed", error: "磁盘已满" })];
  await nextPoll();
  api.emit("task:failed", { taskId, type: "import", error: "磁盘已满" });
  expect(toastsShown()).toEqual(["error: 入库任务失败：磁盘已满"]);
});

it.each([
  ["own", "tasks:list"],
  ["host", "remote:invoke"],
] as const)("asks for a result of the %s list until it has had it, and no longer", async (list, channel) => {
  const { api, lists } = await start();
  if (list === "host") await connect();
  lists[list] = [listed()];
  await nextPoll();
  const isCollected = () => JSON.stringify(api.sent(channel).at(-1)).includes(taskId);

  lists[list] = [listed({ status: "finished", result: "report" })];
  await nextPoll();
  expect(isCollected()).toBe(false);
  lists[list] = [listed({ status: "finished" })];
  await nextPoll();

  expect([isCollected(), useTaskStore.getState().results[taskId]]).toEqual([true, "report"]);
});

it("records silently a task that had ended before the page loaded", async () => {
  await start([listed({ status: "finished", result: 7 })]);
  await nextPoll();

  expect(useTaskStore.getState().results).toEqual({ [taskId]: 7 });
  expect(toastsShown()).toEqual([]);
});

it("records the end of a task whose start it never heard", async () => {
  const { api } = await start();

  api.emit("task:cancelled", { taskId, type: "" });

  expect(record()).toMatchObject({ type: "unknown", status: "cancelled" });
  expect(toastsShown()).toEqual(["info: 后台任务已取消"]);
});

it.each([
  ["import", { failed: [] }, "success: 入库任务已完成"],
  ["import", { failed: [{}, {}] }, "error: 入库任务已完成，2 张失败"],
  ["import", { failed: [], cancelled: 7 }, "info: 入库任务已取消，7 张未入库"],
  ["rebuild-vectors", { failed: 3 }, "error: 重新识别图库任务已完成，3 张失败"],
  ["export", { failed: [{}], superResFailed: 2, compressFailed: 1 }, "error: 导出任务已完成，3 张失败"],
  ["risk-import", { skipped: [{}] }, "error: 风险数据包导入任务已完成，1 条失败"],
  [
    "infringement",
    { failed: [], cloudServicesCalled: ["a"], items: [{ signals: [{ label: CLOUD_FAILURE_LABEL }] }] },
    "error: 侵权自检任务已完成，1 张失败",
  ],
] as const)("tells of a finished %s with the result %j", async (type, result, toast) => {
  const { api } = await start();

  api.emit("task:finished", { taskId, type, result });

  expect(toastsShown()).toEqual([toast]);
});

it("cancels each task on the machine that runs it", async () => {
  const { api, lists } = await start([listed({ taskId: "own-from-list" })]);
  lists.host = [listed({ taskId: "hosts" })];
  await connect();
  api.emit("task:started", { taskId: "own-from-event", type: "compress" });

  for (const id of Object.keys(useTaskStore.getState().tasks)) await useTaskStore.getState().cancel(id);

  expect(api.sent("tasks:cancel")).toEqual([{ taskId: "own-from-list" }, { taskId: "own-from-event" }]);
  expect(api.sent("remote:invoke")).toContainEqual({ channel: "tasks:cancel", args: [{ taskId: "hosts" }] });
});

it.each([
  ["import", "finished", 1],
  ["import", "cancelled", 1],
  ["import", "failed", 0],
  ["rebuild-vectors", "finished", 1],
  ["dedupe", "finished", 0],
] as const)("after the host's %s task has %s, pulls its library %i times", async (type, status, pulls) => {
  const { api, lists } = await start();
  lists.host = [listed({ type })];
  await connect();

  lists.host = [listed({ type, status })];
  await nextPoll();
  await nextPoll();

  expect(api.sent("remote:refresh-snapshot")).toHaveLength(pulls);
});

it.each([
  [{ status: "finished", summaryJson: '{"exported":24}' }, "finished", "success: 导出任务已完成"],
  [
    { status: "finished", summaryJson: null },
    "failed",
    "error: 导出任务失败：主机上已找不到这个任务的结果，请检查后重试",
  ],
  [
    { status: "failed", errorCode: "E_TASK_INTERRUPTED", errorMessage: "应用退出导致任务中断" },
    "failed",
    "error: 导出任务失败：主机中途重启，任务没有做完，请检查后重试",
  ],
] as const)(
  "learns from the host's history, %j, of an end that it has missed",
  async (run, status, toast) => {
    const { lists } = await start();
    lists.host = [listed({ type: "export" })];
    await connect();

    lists.host = [];
    lists.hostHistory = [
      { id: "another", status: "cancelled" },
      { id: taskId, ...run },
    ];
    await nextPoll();

    expect([record()?.status, toastsShown()]).toEqual([status, [toast]]);
  },
);

it.each([
  [{ status: "finished", type: "custom-task" }, "custom-task任务已完成"],
  [{ status: "finished" }, "后台任务已完成"],
  [{ status: "failed", error: "" }, "后台任务失败：未知错误"],
] as const)("words the end %j", (end, text) => {
  expect(terminalToastText(end)).toBe(text);
});
