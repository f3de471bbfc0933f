import { logEntries } from "@kit/log";
import { testShell } from "@kit/shell";
import { AppError } from "@shared/errors";
import { expect, it } from "vitest";
import { ipcEvents, ipcHandle } from "./index";

it("wraps a handler's result, and its lack of one", async () => {
  ipcHandle("fs:read-data-uri", async ({ path }) => `read ${path}`);
  ipcHandle("first-run:mark-shown", () => {});

  expect(await testShell().invoke("fs:read-data-uri", { path: "a" })).toEqual({ ok: true, data: "read a" });
  expect(await testShell().invoke("first-run:mark-shown")).toStrictEqual({ ok: true });
});

it.each([
  { thrown: new AppError("E_PARAM", "x"), code: "E_PARAM", logged: "with its stack" },
  { thrown: new AppError("E_FS_NOT_FOUND", "x", { quietLog: true }), code: "E_FS_NOT_FOUND", logged: "not" },
  { thrown: Object.assign(new Error("x"), { code: "ENOENT" }), code: "ENOENT", logged: "with its stack" },
  { thrown: new Error("x"), code: "E_UNKNOWN", logged: "with its stack" },
  { thrown: "x", code: "E_UNKNOWN", logged: "bare" },
])("answers a failure as $code and logs it $logged", async ({ thrown, code, logged }) => {
  ipcHandle("tasks:list", () => {
    throw thrown;
  });

  expect(await testShell().invoke("tasks:list")).toEqual({ ok: false, error: { code, message: "x" } });
  const stack = logged === "bare" ? "" : expect.stringContaining("index.test.ts");
  const entry = { source: "MAIN", level: "ERROR", message: "[ipc] tasks:list 失败: x", stack };
  expect(logEntries()).toEqual(logged === "not" ? [] : [entry]);
});

it("sends an event to each window that is still open", async () => {
  const { windows, openedWindows, events } = testShell();
  const closed = openedWindows[0]!;
  await windows.open(closed.options);
  await windows.open(closed.options);
  closed.destroyed = true;

  ipcEvents.emit("task:cancelled", { taskId: "task-1-1", type: "sync" });

  expect(events.map(({ channel }) => channel)).toEqual(["task:cancelled", "task:cancelled"]);
});
