/*
 * Runs the first loads against a fake main process and checks what reaches the stores, the log and
 * the toasts. Each test starts from the same good answers and replaces the few that matter to it.
 * Time is faked, so the wait for an absent library folder passes without a real delay. A shared
 * helper sends change events and expects the stores to follow, both during the loads and after
 * failed ones.
 */
import { type FakeHandlers, installFakeApi, remoteStatus, toastsShown } from "@kit/fake-api";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { useLibraryFolderStore } from "@renderer/stores/library-folder-store";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { useSettingsStore } from "@renderer/stores/settings-store";
import type { AppSettings, CapabilityStatus } from "@shared/types";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { startFirstLoads } from "./first-loads";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Answers for an ordinary start: local mode, no tasks, the folder present and nothing wrong in it.
 * Tests spread this first and their own handlers after it, since the later key wins.
 */
const ANSWERS: FakeHandlers = {
  "settings:get": () => ({ theme: "light" }),
  "capabilities:status": () => ({ embedding: { available: false } }),
  "remote:status": () => remoteStatus("local"),
  "tasks:list": () => [],
  "library:status": () => ({ configured: true, exists: true, root: "E:\\图库" }),
  "sync:startup-check": () => ({ ok: true, anomalies: [] }),
};

/**
 * Emits and then reads the stores without waiting in between, so the listeners must already be
 * registered when this is called. The values sent differ from those in `ANSWERS`, so a store that
 * was merely loaded would not pass.
 */
function expectChangesToArrive(api: ReturnType<typeof installFakeApi>): void {
  api.emit("settings:changed", { theme: "dark" } as AppSettings);
  api.emit("capabilities:changed", { embedding: { available: true } } as CapabilityStatus);
  api.emit("remote:changed", remoteStatus("remote"));

  expect(useSettingsStore.getState().settings?.theme).toBe("dark");
  expect(useCapabilityStore.getState().has("embedding")).toBe(true);
  expect(useRemoteStore.getState().status?.mode).toBe("remote");
}

it("hears changes while the first loads are still under way", () => {
  // A promise that never settles, standing for a request that is still on its way.
  const never = () => new Promise(() => {});
  const api = installFakeApi({ ...ANSWERS, "tasks:list": never, "remote:status": never });

  // Not awaited, as the loads are held open. The call runs synchronously up to its first `await`,
  // and by then the listeners must be in place.
  void startFirstLoads();

  expectChangesToArrive(api);
});

it("reports a failed load, and still checks the folders and hears changes", async () => {
  const fail = () => Promise.reject(new Error("数据库不可用"));
  const api = installFakeApi({
    ...ANSWERS,
    "settings:get": fail,
    "remote:status": fail,
    "sync:startup-check": () => ({ ok: false, anomalies: ["甲", "乙"] }),
  });

  await startFirstLoads();

  // Settings and remote status both fail, yet one entry is expected: the settings failure goes
  // through `reportRejection`, while the remote store's is not reported here.
  expect(api.logged).toEqual(["未处理的异常：数据库不可用"]);
  // The second toast names the first anomaly and the total, which includes it: two anomalies give
  // "甲 等 2 项".
  expect(toastsShown()).toEqual([
    "error: 未处理的异常：数据库不可用",
    "error: 甲 等 2 项。如果改过文件夹名，请改回原名，或在图库的「实用工具 → 同步盘点」中更新路径",
  ]);
  expectChangesToArrive(api);
});

it("names the library's folder while its drive is away, and checks the rest once it is back", async () => {
  // Read anew by the `library:status` handler at each call, so changing it later brings the drive
  // back.
  let exists = false;
  const check = vi.fn(() => ({ ok: true, anomalies: [] }));
  installFakeApi({
    ...ANSWERS,
    "library:status": () => ({ configured: true, exists, root: "E:\\图库" }),
    "sync:startup-check": check,
  });

  const loads = startFirstLoads();
  // Ten seconds pass with the folder away. The startup check must not have run by then, because it
  // comes after the wait for the folder.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(useLibraryFolderStore.getState().missingRoot).toBe("E:\\图库");
  expect(check).not.toHaveBeenCalled();

  exists = true;
  // Three seconds are enough for the folder to be noticed again, after which the pending loads can
  // finish.
  await vi.advanceTimersByTimeAsync(3000);
  await loads;
  expect(useLibraryFolderStore.getState().missingRoot).toBeNull();
  expect(check).toHaveBeenCalledOnce();
});
