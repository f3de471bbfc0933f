/*
 * Runs the whole application against a test shell and watches how it starts and ends. Each test
 * launches a fresh copy with its own temporary folders, then drives it through the shell: asking
 * to quit, closing windows or invoking a channel. The exit code, opened windows, error boxes and
 * log show the outcome.
 */
import { afterTest } from "@kit/cleanup";
import { loggedMessages } from "@kit/log";
import { tempDir } from "@kit/temp";
import { writeTree } from "@kit/tree";
import { TestShell, type TestShellOptions } from "@shell/test-shell";
import { expect, it, vi } from "vitest";

/** The application keeps its state in modules, so each start loads them anew. */
async function launch(options: Partial<TestShellOptions> = {}) {
  vi.resetModules();
  // The capture of uncaught errors would hide them from the test runner.
  const listen = vi.spyOn(process, "on").mockReturnThis();
  // Imported after the reset, so these are the same new instances that the application uses.
  const { runApplication } = await import("./application");
  const { taskManager } = await import("./services/task");
  const { dbService } = await import("./services/db");
  afterTest(() => dbService.close());

  const shell = new TestShell({ userDataDir: tempDir(), tempDir: tempDir(), ...options });
  const running = runApplication(shell);
  // The error capture is installed before runApplication first waits, so the spy has done its work
  // by now.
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
  // Waiting for an answer leaves time for an early exit to show itself before the next line looks.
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
    // The microtask runs once init has returned, so the request arrives between two start-up
    // steps, after the quit handler was registered.
    queueMicrotask(() => shell.lifecycle.requestQuit());
    openDatabase(userDataDir);
  });

  await running;

  await vi.waitFor(() => expect(shell.exitCode).toBe(0));
  expect([shell.errorBoxes, shell.openedWindows]).toEqual([[], []]);
});

it.each(["win32", "darwin"] as const)("quits on %s when its last window closes", async (platform) => {
  const { shell, running } = await launch({ platform });
  await running;

  shell.closeWindows();

  await vi.waitFor(() => expect(shell.exitCode).toBe(0));
});

it("sees whether an update check is due once its window is open", async () => {
  const userDataDir = tempDir();
  // A check made just now falls within the six hours, so the log line proves that the scheduling
  // ran.
  writeTree(userDataDir, { "updater-state.json": JSON.stringify({ lastCheckAt: Date.now() }) });

  await (await launch({ userDataDir, isPackaged: true })).running;

  expect(loggedMessages("WARN", userDataDir)).toContain("[updater] 距上次检查不足 6h，跳过自动检查");
});
