/*
 * Follows a settings patch through `settings:set`: check, storage, side effects in their order,
 * then the event to the pages. The models, the task lane and the stored keys are driven through
 * the test kit or spies, and the events of the test shell show what was announced and in which
 * order.
 */
import { openTestDb, rowsOf } from "@kit/db";
import { loggedMessages } from "@kit/log";
import { useTinyModel } from "@kit/models";
import { request, testShell } from "@kit/shell";
import { gate, occupyLane } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { dbService } from "@main/services/db";
import { embeddingService } from "@main/services/embedding";
import { taskManager } from "@main/services/task";
import { EMPTY_CONFIG } from "@shared/constants";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { registerCommonIpc } from "./ipc";

const sentChannels = () => testShell().events.map(({ channel }) => channel);

beforeEach(() => {
  openTestDb();
  registerCommonIpc();
});

// The spies sit on `embeddingService`, which all cases share, so they must not outlive their case.
afterEach(() => void vi.restoreAllMocks());

it("stores and announces a patch, and loads no model for the tier alone", async () => {
  const settings = await request("settings:set", { theme: "dark", embeddingModelId: "other" });

  expect(settings).toMatchObject({ theme: "dark", embeddingModelId: "other" });
  expect(await request("settings:get")).toEqual(settings);
  // Exactly one event: `embeddingModelId` is not among the fields that reload a model, so no
  // `capabilities:changed` comes before it.
  expect(testShell().events).toEqual([{ channel: "settings:changed", payload: settings }]);
});

it("stores and announces nothing of a patch that is refused", async () => {
  const before = await request("settings:get");

  // The provider alone would be valid. The bad `topK` must hold back the whole patch, not just its
  // own field.
  await expect(request("settings:set", { embeddingProvider: "aliyun", topK: 0 })).rejects.toMatchObject({
    code: "E_PARAM",
  });

  expect([await request("settings:get"), sentChannels()]).toEqual([before, []]);
});

it("keeps the library's folder while a task works in it, and changes everything else", async () => {
  // Only a patch with `libraryRoot` needs the task lane to be free; the theme goes through while
  // it is occupied.
  const freeLane = await occupyLane();

  await expect(request("settings:set", { libraryRoot: tempDir() })).rejects.toMatchObject({
    code: "E_TASK_RUNNING",
  });
  expect(await request("settings:set", { theme: "dark" })).toMatchObject({ libraryRoot: "", theme: "dark" });

  await freeLane();
  const libraryRoot = tempDir();
  expect(await request("settings:set", { libraryRoot })).toMatchObject({ libraryRoot });
});

it("takes no relative path for the library", async () => {
  await expect(request("settings:set", { libraryRoot: "图库" })).rejects.toThrow("必须是绝对路径");
});

it.runIf(process.platform === "linux")(
  "takes no folder for the library in which nothing can be written",
  async () => {
    // `/sys` exists, so the write check applies, and no file can be created there even by root.
    await expect(request("settings:set", { libraryRoot: "/sys" })).rejects.toThrow(/图库文件夹.*写入/);
    expect(await request("settings:get")).toMatchObject({ libraryRoot: "" });
  },
);

it("loads the chosen provider, tells the pages what it can do, and rebuilds stale vectors", async () => {
  openTestDb({ images: [{ id: 1 }] });
  await useTinyModel();

  await request("settings:set", { embeddingProvider: "aliyun" });
  // The order counts: side effects run before the settings are announced. The provider has no key
  // yet, so it is reported as unavailable, and no rebuild may start.
  expect(sentChannels()).toEqual(["capabilities:changed", "settings:changed"]);
  expect(testShell().events[0]?.payload).toMatchObject({ embedding: { available: false } });
  expect(taskManager.list()).toEqual([]);

  await request("settings:set", { embeddingProvider: "local-clip-onnx" });
  expect(await request("capabilities:status")).toMatchObject({
    embedding: { available: true },
    superRes: { available: false },
  });
  expect(await request("tasks:list")).toMatchObject([{ type: "rebuild-vectors" }]);
});

// A failed reload is logged and the later side effects still run, so the pages hear of the
// capabilities as well as the settings.
it("keeps and announces a patch whose side effect fails", async () => {
  vi.spyOn(embeddingService, "reload").mockRejectedValue(new Error("内存不足"));

  expect(await request("settings:set", { embeddingModelPath: "/m.onnx" })).toMatchObject({
    embeddingModelPath: "/m.onnx",
  });

  expect(sentChannels()).toEqual(["capabilities:changed", "settings:changed"]);
  expect(loggedMessages("ERROR")).toEqual(["[settings] 重载模型失败: 内存不足"]);
});

// The first patch is stored and then waits in the held reload while the second one runs to its
// end. When the gate opens, the first must answer with the settings as they are by then, not as
// they were when it began.
it("does not take back a change that was made while a model loaded", async () => {
  const loading = gate();
  vi.spyOn(embeddingService, "reload").mockReturnValue(
    loading.opened.then(() => embeddingService.getCapability()),
  );

  const slowChange = request("settings:set", { embeddingModelPath: "/m.onnx" });
  await request("settings:set", { theme: "dark" });
  loading.open();

  expect(await slowChange).toMatchObject({ theme: "dark" });
  expect(testShell().events.at(-1)).toMatchObject({
    channel: "settings:changed",
    payload: { theme: "dark" },
  });
});

it("puts a cloud service to work whose keys could not be read at first", async () => {
  const aliyun = { ...EMPTY_CONFIG, apiKey: "key" };
  await request("settings:set", { embeddingProvider: "aliyun", embeddingCloudConfigs: { aliyun } });
  testShell().secretsAvailable = false;
  // Opens a new database on the same stored rows while the keys cannot be read, as after a start
  // with a locked key store.
  openTestDb({ settings: rowsOf(dbService, "settings") });
  await embeddingService.reload();
  expect(embeddingService.getCapability().available).toBe(false);

  testShell().secretsAvailable = true;
  // Reading the settings notices that the keys are back. The reply does not wait for the reload
  // that follows, hence the polling below.
  await request("settings:get");

  await expect.poll(() => embeddingService.getCapability().available).toBe(true);
  await expect.poll(sentChannels).toContain("settings:changed");
});
