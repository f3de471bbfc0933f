/*
 * Takes the indicator, panel and list through one keyboard visit on a filled task store: focus
 * opens the panel, a click cancels a task, and Escape closes the panel and returns the focus.
 */
import { installFakeApi } from "@kit/fake-api";
import { newRunningTask } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { TaskProgressCompact } from "./task-progress-compact";

it("sums the running tasks, and lists all tasks for the keyboard until Escape", () => {
  const api = installFakeApi({ "tasks:cancel": () => {} });
  const progress = { taskId: "a", done: 1, total: 3, message: "入库 a.png" };
  useTaskStore.setState({
    tasks: {
      a: { ...newRunningTask("a", "import", 1), progress },
      b: {
        ...newRunningTask("b", "export", 2),
        status: "failed",
        error: "磁盘已满",
        progress: { ...progress, done: 3 },
      },
      c: newRunningTask("c", "compress", 3),
    },
  });
  render(<TaskProgressCompact />);
  // The 33% is a's own 1 of 3: the failed b is not counted, and c has no figure yet.
  const indicator = screen.getByLabelText("2 个任务运行中，总进度 33%");

  act(() => indicator.focus());
  expect(screen.getAllByRole("listitem").map((item) => item.textContent)).toEqual([
    "压缩运行中取消",
    "导出失败入库 a.png磁盘已满",
    "入库运行中 33%入库 a.png取消",
  ]);

  // Newest first puts c above a, and the failed b has no button, so the second one belongs to a.
  const cancel = screen.getAllByText("取消")[1]!;
  act(() => cancel.focus());
  fireEvent.click(cancel);
  expect(cancel.textContent).toBe("正在取消…");
  fireEvent.keyDown(cancel, { key: "Escape" });

  expect(api.sent("tasks:cancel")).toEqual([{ taskId: "a" }]);
  expect([screen.queryByRole("list"), document.activeElement]).toEqual([null, indicator]);
});
