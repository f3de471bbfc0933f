import { openTestDb } from "@kit/db";
import { loggedMessages } from "@kit/log";
import { testShell } from "@kit/shell";
import { beforeEach, expect, it } from "vitest";
import { TaskCancelledError, taskManager, wireTaskEvents } from "./index";

beforeEach(() => {
  openTestDb();
  wireTaskEvents();
});

it.each([
  { end: async () => 7, channel: "task:finished", fields: { result: 7 } },
  { end: () => Promise.reject(new Error("坏了")), channel: "task:failed", fields: { error: "坏了" } },
  { end: () => Promise.reject(new TaskCancelledError()), channel: "task:cancelled", fields: {} },
])("tells the pages of a task from its submission to $channel", async ({ end, channel, fields }) => {
  const { taskId, promise } = taskManager.submit({
    type: "sync",
    run: (ctx) => {
      ctx.progress(1, 2, "一");
      ctx.progress(2, 2);
      return end();
    },
  });
  await promise.catch(() => {});

  expect(testShell().events).toEqual([
    { channel: "task:started", payload: { taskId, type: "sync" } },
    { channel: "task:progress", payload: { taskId, done: 0, total: 0, message: "正在执行…" } },
    { channel: "task:progress", payload: { taskId, done: 1, total: 2, message: "一" } },
    { channel: "task:progress", payload: { taskId, done: 2, total: 2 } },
    { channel, payload: { taskId, type: "sync", ...fields } },
  ]);
});

it("leaves a task finished whose result cannot be sent", async () => {
  const { taskId, promise } = taskManager.submit({ type: "sync", run: async () => 1n });
  await promise;

  expect(taskManager.list()).toMatchObject([{ status: "finished" }]);
  expect(loggedMessages("WARN")).toEqual([expect.stringContaining(`finished 事件发送失败 ${taskId}`)]);
});
