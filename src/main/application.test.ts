import { afterTest } from "@kit/cleanup";
import { tempDir } from "@kit/temp";
import { TestShell } from "@shell/test-shell";
import { expect, it, vi } from "vitest";

/** The application keeps its state in modules, so each start loads them anew. */
async function launch(platform: NodeJS.Platform = "win32") {
  vi.resetModules();
  // The capture of uncaught errors would hide them from the test runner.
  const listen = vi.spyOn(process, "on").mockReturnThis();
  const { runApplication } = await import("./application");
  const { taskManager } = await import("./services/task");
  const { dbService } = await import("./services/db");
  afterTest(() => dbService.close());

  const shell = new TestShell({ userDataDir: tempDir(), tempDir: tempDir(), platform });
  const running = runApplication(shell);
  listen.mockRestore();
  return { shell, running, taskManager, dbService };
}

it("holds every quit request until a write in progress has ended, and says so in the window", async () => {
  const { shell, running, taskManager, dbService } = await launch();
  await running;
  let finishWrite = () => {};
  const write = taskManager.runExclusively(async () => {
    await new Promise<void>((resolve) => (finishWrite = resolve));
    return dbService.transaction(() => "written");
  });

  shell.lifecycle.requestQuit();
  shell.lifecycle.requestQuit();
  await shell.invoke("tasks:list");
  expect(shell.exitCode).toBeUndefined();
  expect(shell.openedWindows[0]?.closingNotice).toContain("退出");

  finishWrite();
  expect(await write).toBe("written");
  await vi.waitFor(() => expect(shell.exitCode).toBe(0));
  expect(() => dbService.transaction(() => {})).toThrow("数据库未打开");
});

it("finishes its start-up, and opens no window, when it is asked to quit meanwhile", async () => {
  const { shell, running, dbService } = await launch();
  const openDatabase = dbService.init.bind(dbService);
  vi.spyOn(dbService, "init").mockImplementation((userDataDir) => {
    queueMicrotask(() => shell.lifecycle.requestQuit());
    openDatabase(userDataDir);
  });

  await running;

  await vi.waitFor(() => expect(shell.exitCode).toBe(0));
  expect([shell.errorBoxes, shell.openedWindows]).toEqual([[], []]);
});

it("quits when its last window closes", async () => {
  const { shell, running } = await launch("win32");
  await running;

  shell.closeWindows();

  await vi.waitFor(() => expect(shell.exitCode).toBe(0));
});

it("stays on macOS without a window, and opens one when it is activated", async () => {
  const { shell, running } = await launch("darwin");
  await running;

  shell.closeWindows();
  shell.lifecycle.startedAgain();
  shell.lifecycle.startedAgain();

  expect(shell.windows.all()).toHaveLength(1);
  expect(shell.openedWindows[0]?.closingNotice ?? shell.openedWindows[1]?.closingNotice).toBeUndefined();
  expect(await shell.invoke("tasks:list")).toEqual({ ok: true, data: [] });
});
