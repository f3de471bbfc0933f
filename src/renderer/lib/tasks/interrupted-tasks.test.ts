/*
 * Checks that two overlapping announcements give a single toast without the vector rebuild, and
 * that the text names three runs at most before it adds the total.
 */
import { installFakeApi, toastsShown } from "@kit/fake-api";
import { expect, it } from "vitest";
import { announceInterruptedTasks, interruptedTasksText } from "./interrupted-tasks";

it("announces once what was cut off and does not go on by itself, however many pages load", async () => {
  installFakeApi({
    "tasks:startup-interrupted": () => [
      { type: "rebuild-vectors", progressDone: 0, progressTotal: 10 },
      { type: "import", progressDone: 3, progressTotal: 10 },
    ],
  });

  // Both calls are waiting for their answer before either sets the flag, so this covers the check
  // that follows the await.
  await Promise.all([announceInterruptedTasks(), announceInterruptedTasks()]);

  expect(toastsShown()).toEqual([
    "info: 上次退出时没有做完：入库（10 张中还有 7 张未完成）。如需继续，请重新开始",
  ]);
});

it.each([
  [3, "压缩、压缩、压缩"],
  [5, "压缩、压缩、压缩 等 5 个任务"],
])("names at most three of %i runs", (count, named) => {
  const runs = Array(count).fill({ type: "compress", progressDone: null, progressTotal: null });
  expect(interruptedTasksText(runs)).toBe(`上次退出时没有做完：${named}。如需继续，请重新开始`);
});
