import { readdirSync } from "node:fs";
import { join } from "node:path";
import { openTestDb } from "@kit/db";
import { listFiles, writeTree } from "@kit/tree";
import { ipcHandle } from "@main/ipc";
import { connectionState } from "@main/services/connection-state";
import { sweepStaleTempArtifacts, TEMP_ARTIFACT_MAX_IDLE_MS } from "@main/services/staging";
import { taskManager } from "@main/services/task";
import { shell } from "@shell/index";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { resolveLibraryFile } from "./files";
import { invokeHandlers } from "./handlers";

afterEach(() => void vi.useRealTimers());

it("keeps an export for two hours from the end of its task, and from the last fetched file", async () => {
  openTestDb();
  // Only Date is faked; timers and promises stay real, so the task lane and the file work still
  // finish.
  vi.useFakeTimers({ toFake: ["Date"] });
  let finish = () => {};
  // Keeps the export task running until finish is called.
  const lastBoard = new Promise<void>((resolve) => {
    finish = resolve;
  });
  ipcHandle("convert:export", ({ outputDir }) => {
    writeTree(outputDir, { "first.png": "" });
    return { taskId: taskManager.submit({ type: "export", run: () => lastBoard }).taskId };
  });
  const filesAfter = async (ms: number) => {
    vi.setSystemTime(Date.now() + ms);
    await sweepStaleTempArtifacts(TEMP_ARTIFACT_MAX_IDLE_MS);
    return listFiles(shell.info.tempDir).length;
  };

  await invokeHandlers()["convert:export"]!({ sessionId: "s", itemIds: [], outputDir: "" });
  // Five idle limits pass, but the task is still running, so its folder stays.
  expect(await filesAfter(5 * TEMP_ARTIFACT_MAX_IDLE_MS)).toBe(1);

  finish();
  await taskManager.waitForLane();
  expect(await filesAfter(TEMP_ARTIFACT_MAX_IDLE_MS)).toBe(1);
  const [folder] = readdirSync(shell.info.tempDir);
  // Resolving a file for a partner restarts the folder's idle time.
  expect(await resolveLibraryFile(join(shell.info.tempDir, folder!, "first.png"))).not.toBeNull();
  // Exactly at the limit the folder is kept; one millisecond later it is swept.
  expect([await filesAfter(TEMP_ARTIFACT_MAX_IDLE_MS), await filesAfter(1)]).toEqual([1, 0]);
});

it("shows partners the library while another computer is writing it", async () => {
  ipcHandle("stores:list", () => []);
  connectionState.libraryOpenOn = "店长";
  onTestFinished(() => void Object.assign(connectionState, { libraryOpenOn: null }));

  expect(await invokeHandlers()["stores:list"]!({})).toEqual([]);
});
