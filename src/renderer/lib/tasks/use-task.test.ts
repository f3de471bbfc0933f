/*
 * Runs the hook against a fake API with fake timers, and emits task events by hand to pin down
 * when a task's end reaches the page and which toasts appear. A shared helper prepares the store
 * before it renders the hook. The tests then vary the order of submission, answer and end event.
 */
import { installFakeApi, remoteStatus, toastsShown } from "@kit/fake-api";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { useTaskStore } from "@renderer/stores/task-store";
import { act, renderHook } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import { useTask } from "./use-task";

async function renderTask(listTasks: () => unknown, announcesFinish = false) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // One list answer serves both the local and the remote channel, so a test can switch to a host
  // without a new fake.
  const api = installFakeApi({
    "tasks:list": listTasks,
    "remote:invoke": () => ({ ok: true, data: listTasks() }),
  });
  await useTaskStore.getState().init();
  const onEnded = vi.fn();
  const { result } = renderHook(() => useTask("export", { onEnded, announcesFinish }));
  const start = (taskId: string) => act(() => result.current.start(async () => ({ taskId })));
  // Advancing the timers also runs the zero-delay timeout through which the hook reports an end.
  return { api, result, onEnded, start, poll: () => act(() => vi.advanceTimersByTimeAsync(1600)) };
}

it("hands over the result of a task that ended before its submission was answered", async () => {
  const { api, result, onEnded, start, poll } = await renderTask(() => []);
  // The hook has no task id yet, so it has to find this result in the store once the submission is
  // answered.
  api.emit("task:finished", { taskId: "quick", type: "export", result: { count: 2 } });

  await start("quick");
  await poll();

  expect([onEnded.mock.calls, result.current.isRunning]).toEqual([
    [[{ status: "finished", result: { count: 2 } }]],
    false,
  ]);
});

it("leaves to a page the toast for its own finished task, and no other", async () => {
  const { api, result, start, poll } = await renderTask(() => [], true);

  await act(() =>
    result.current.start(async () => {
      // Yields once, so that the hook can claim the announcement before the end event comes, while
      // the id is still unanswered.
      await Promise.resolve();
      api.emit("task:finished", { taskId: "announced", type: "export", result: {} });
      return { taskId: "announced" };
    }),
  );
  await poll();
  expect(toastsShown()).toEqual([]);

  await start("failing");
  // A task of the same type but with another id: the claim must not silence its toast.
  api.emit("task:finished", { taskId: "partners", type: "export", result: {} });
  // Lets pending promises settle before the failure is emitted, as the expected list has the
  // success toast first.
  await act(async () => {});
  api.emit("task:failed", { taskId: "failing", type: "export", error: "磁盘已满" });
  expect(toastsShown()).toEqual(["success: 导出任务已完成", "error: 导出任务失败：磁盘已满"]);
});

it("waits while the host cannot be asked, and fails when it answers without the task", async () => {
  let isReachable = false;
  const { api, result, onEnded, start, poll } = await renderTask(() => {
    if (!isReachable) throw new Error("连接已断开");
    return [];
  });
  useRemoteStore.setState({ status: remoteStatus("remote") });
  // This task belongs to this machine. Its absence from the host's empty list must not end it,
  // which the last line checks.
  api.emit("task:started", { taskId: "own", type: "compress" });

  await start("hosts");
  await poll();
  expect(result.current.isRunning).toBe(true);

  isReachable = true;
  await poll();
  const error = "主机上已找不到这个任务的结果，请检查后重试";
  expect([onEnded.mock.calls, result.current.isRunning]).toEqual([[[{ status: "failed", error }]], false]);
  expect(toastsShown()).toEqual([`error: 导出任务失败：${error}`]);
  expect(useTaskStore.getState().tasks.own?.status).toBe("running");
});

it("submits once for a double click, and is ready again after a refusal", async () => {
  const { result } = await renderTask(() => []);
  const submit = vi.fn(() => Promise.reject(new Error("请选择输出目录")));

  // Both calls happen before a redraw, so the hook's state alone could not stop the second one.
  await act(() => Promise.all([result.current.start(submit), result.current.start(submit)]));

  expect([submit.mock.calls.length, result.current.isRunning, toastsShown()]).toEqual([
    1,
    false,
    ["error: 请选择输出目录"],
  ]);
});
