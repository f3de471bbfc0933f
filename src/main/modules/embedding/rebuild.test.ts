/*
 * Runs the rebuild of vectors on a test database with real picture files and a tiny model, and
 * checks what becomes of the vectors, their status and the recorded model version. `archive` fills
 * the library with a known old vector, `rebuild` runs the task and lets a test step in at a given
 * count, and `vectorStates` reads the outcome. The cases go from single failures over cancelling,
 * resuming and switching models to cloud services and the automatic start. Settings, models and
 * the task lane are shared, so they are prepared anew before each test.
 */
import { renameSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { cloudAnswers, startEmbeddingCloud } from "@kit/embedding-cloud";
import { failWrites } from "@kit/failing-db";
import { makeImage } from "@kit/images";
import { loggedMessages } from "@kit/log";
import { installTinyModel, useTinyModel, waiveDigest } from "@kit/models";
import { imageTower } from "@kit/onnx";
import { useRemoteLibrary } from "@kit/remote";
import { request, testShell } from "@kit/shell";
import { occupyLane, resetTaskLane, runTask, taskEnd } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { randomVector } from "@kit/vectors";
import { dbService } from "@main/services/db";
import {
  assertVectorsAgree,
  embeddingService,
  getStoredSpecVersion,
  getVectorSpaceStatus,
  storeSpecVersion,
} from "@main/services/embedding";
import { hashService } from "@main/services/hash";
import { settingsService } from "@main/services/settings";
import { TaskCancelledError, taskManager } from "@main/services/task";
import { vectorStore } from "@main/services/vector";
import { getEmbeddingModelSpec } from "@shared/constants";
import { isDiskFull } from "@shared/errors";
import type { CloudProviderConfig } from "@shared/types";
import { shell } from "@shell/index";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  autoRebuildIfStale,
  RebuildVectorsTask,
  rebuildGalleryVectors,
  registerEmbeddingIpc,
  resumeRebuild,
} from "./index";

/**
 * Written out rather than asked of the service, so that a changed version string, which would make
 * stored vectors stale, shows up as a failed test.
 */
const B32_VERSION = "v2-content-norm";
const B16_VERSION = "v3:local-clip-b16q";
const B32_FILE = getEmbeddingModelSpec("clip-b32q").vision.file;
/**
 * `vectorStates` compares only the first number with this one, so a newly made vector has to
 * differ from it there.
 */
const OLD_VECTOR = randomVector(1);

let root: string;

// The files of the second model are installed too, so that a test can switch to it with
// `selectModel`. A rebuild without a switch works with the first, as its `B32_VERSION` shows.
beforeEach(async () => {
  root = useLibraryRoot();
  await installTinyModel(shell.info.userDataDir, { modelId: "clip-b16q" });
  await useTinyModel();
  afterTest(resetTaskLane);
  registerEmbeddingIpc();
});

// The spies sit on services that all tests share and would otherwise reach into the next one.
afterEach(() => vi.restoreAllMocks());

/**
 * The name is the id. The test of switches relies on this when it reads the id back out of a path.
 */
const fileOf = (id: number) => join(root, `${id}.png`);
/**
 * `countTo(3)` is [1, 2, 3]: it serves both as ids and as the counts of a progress report, which
 * start at 1 as well.
 */
const countTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1);

/** Images with the ids from 1 on; those that are not pending have `OLD_VECTOR`. */
async function archive(count: number, pendingIds: number[] = []) {
  const ids = countTo(count);
  const hasVector = (id: number) => !pendingIds.includes(id);
  openTestDb({
    images: ids.map((id) => ({
      id,
      file_path: `${id}.png`,
      vector_status: hasVector(id) ? "ok" : "pending",
    })),
    vec_embeddings: ids.filter(hasVector).map((rowid) => ({ rowid, embedding: OLD_VECTOR })),
  });
  // The id is the seed, so each picture has its own content and a vector that was stored for the
  // wrong image can be noticed.
  await Promise.all(ids.map((seed) => makeImage(fileOf(seed), { seed, width: 16 })));
}

/** For each image its status, and what has become of its vector. */
function vectorStates(): string[] {
  // Gives one entry per row, such as "ok new" or "pending none". The tests read the entry at index
  // 0 as image 1, so the order of the rows matters.
  return rowsOf<{ id: number; vector_status: string }>(dbService, "images").map(({ id, vector_status }) => {
    const vector = vectorStore.getMany([id]).get(id);
    return `${vector_status} ${!vector ? "none" : vector[0] === OLD_VECTOR[0] ? "old" : "new"}`;
  });
}

const times = (count: number, state: string) => Array(count).fill(state);

/** Runs the task; `steps` happen when that many images are done. */
function rebuild(steps: Record<number, (cancel: () => void) => unknown> = {}) {
  // With `{ 8: stop }`, `stop` gets the run's `cancel` when a report says that 8 are done; other
  // counts do nothing. A run that starts over can reach 8 again and would call it again, which is
  // why the test of switches keeps a map of its own.
  return runTask(new RebuildVectorsTask(), { onProgress: ({ done }, cancel) => steps[done]?.(cancel) });
}

/**
 * Calls the function inside a task of another type. The `false` leaves out the images that are
 * pending already, as the totals expected below show.
 */
const rebuildWithoutPending = () =>
  runTask({ type: "dedupe", run: (ctx) => rebuildGalleryVectors(ctx, false) });

describe("a rebuild", () => {
  it("gives every image its own vector, one after the other, and records the version", async () => {
    // Image 3 has no vector yet, so the run has to fill a gap as well as replace what is there.
    await archive(17, [3]);
    const messages: unknown[] = [];

    const result = await runTask(new RebuildVectorsTask(), {
      onProgress: ({ message }) => messages.push(message),
    });

    expect(result).toEqual({ rebuilt: 17, failed: 0, total: 17, specVersion: B32_VERSION });
    // The very first message is left out. After it come the preparation and then 1/17 to 17/17,
    // with no count skipped or repeated.
    expect(messages.slice(1)).toEqual([
      "准备重新识别图库…",
      ...countTo(17).map((done) => `重新识别图库 ${done}/17`),
    ]);
    expect(vectorStates()).toEqual(times(17, "ok new"));
    // Status and "new" would also fit vectors stored under each other's ids. Comparing them with
    // those of the files in the order of the ids rules that out.
    expect([...vectorStore.getMany(countTo(17)).values()]).toEqual(
      await embeddingService.embedFiles(countTo(17).map(fileOf)),
    );
    expect(getVectorSpaceStatus()).toEqual({
      stale: false,
      specVersion: B32_VERSION,
      storedSpecVersion: B32_VERSION,
      rebuildTaskId: null,
    });
  });

  it("decodes the next images while the model is busy with the first", async () => {
    await archive(17);
    const embed = vi.spyOn(embeddingService, "embedFilesWithVersion");
    let begun = 0;

    // Notes how many calls to the model had been made when the first image was done. Strictly one
    // after the other, that would be one or two.
    await rebuild({ 1: () => (begun = embed.mock.calls.length) });

    expect(begun).toBeGreaterThan(2);
  });

  it("leaves pending only the images that cannot be read or stored", async () => {
    await archive(10);
    // Two kinds of failure in one run: image 2 cannot be decoded, while image 10 gets as far as
    // its vector, but the update to "ok" is refused. That leaves 8 of 10.
    await writeFile(fileOf(2), "damaged");
    failWrites("UPDATE ON images WHEN new.id = 10 AND new.vector_status = 'ok'");

    expect(await rebuild()).toMatchObject({ rebuilt: 8, failed: 2 });

    // A failed image loses its old vector as well. So none of earlier origin stays among the new
    // ones, and the version can be recorded in spite of the failures.
    expect(vectorStates()).toEqual(["ok new", "pending none", ...times(7, "ok new"), "pending none"]);
    expect(getStoredSpecVersion()).toBe(B32_VERSION);
    expect(loggedMessages("WARN")).toEqual([
      expect.stringContaining("向量重建失败 id=2："),
      "[embedding] 向量重建失败 id=10：database or disk is full",
      "[embedding] 2 张向量重建失败已转待计算，可由同步盘点补齐",
    ]);
  });

  it("stops at the first vector that a full disk does not take", async () => {
    await archive(17, countTo(17));
    // SQLite does not go below the present size of the database, so a limit of 1 means that no
    // page can be added. All images are pending: there is no old vector whose room a new one could
    // take.
    dbService.connection.pragma("max_page_count = 1");

    await expect(rebuild()).rejects.toSatisfy(isDiskFull);
    expect(vectorStates()).toEqual(times(17, "pending none"));
  });

  it("leaves nothing pending when it is cancelled", async () => {
    await archive(3);
    const { taskId, promise } = taskManager.submit(new RebuildVectorsTask());
    // The model fails at the same moment as the task is cancelled. The run has to end as
    // cancelled, and must not take the error for that of a picture, which would cost the old
    // vector.
    vi.spyOn(embeddingService, "embedFilesWithVersion").mockImplementation(async () => {
      taskManager.cancel(taskId);
      throw new Error("请求超时");
    });

    await expect(promise).rejects.toThrow(TaskCancelledError);
    expect(vectorStates()).toEqual(times(3, "ok old"));
  });

  it("reads no file outside the library", async () => {
    // The picture is there and can be read, one folder above the new library root. So it is its
    // path that makes the image fail, not its content.
    await makeImage(join(root, "private.png"));
    settingsService.update({ libraryRoot: dirname(await makeImage(join(root, "library", "other.png"))) });
    openTestDb({ images: [{ file_path: "../private.png" }] });

    expect(await rebuild()).toMatchObject({ rebuilt: 0, failed: 1 });
  });

  // In the second row nothing is left to rebuild, 3 - 3 = 0, and still the version is recorded: a
  // library without vectors has none that disagree.
  it.each([
    [[2], ["ok new", "pending none", "ok new"]],
    [[1, 2, 3], times(3, "pending none")],
  ])("can leave the pending images %j alone", async (pendingIds, states) => {
    await archive(3, pendingIds);

    expect(await rebuildWithoutPending()).toMatchObject({ total: 3 - pendingIds.length });
    expect(vectorStates()).toEqual(states);
    expect(getStoredSpecVersion()).toBe(B32_VERSION);
  });

  it("needs no root folder for an empty library", async () => {
    settingsService.update({ libraryRoot: "" });
    expect(await rebuild()).toEqual({ rebuilt: 0, failed: 0, total: 0, specVersion: B32_VERSION });
  });
});

// Each row gives a condition, the step that brings it about, and the message it must lead to. The
// first test takes the step before the run starts, the second when 8 images are done, since the
// condition may also change under way.
describe.each([
  ["the drive is unplugged", () => renameSync(root, join(tempDir(), "away")), "图库文件夹不存在"],
  ["the rows are a host's", () => useRemoteLibrary(), "协作模式下不能执行该操作"],
  [
    "no model is usable",
    () => {
      // No configuration for this provider is set here, so the reload leaves nothing to make
      // vectors with.
      settingsService.update({ embeddingProvider: "aliyun" });
      return embeddingService.reload();
    },
    "识别组件不可用，无法重新识别图库",
  ],
])("when %s", (_, happen, message) => {
  it("a rebuild refuses and changes nothing", async () => {
    await archive(2);
    await happen();

    await expect(rebuild()).rejects.toThrow(message);
    expect(vectorStates()).toEqual(times(2, "ok old"));
  });

  it("a running rebuild stops without turning the rest pending", async () => {
    await archive(10);

    await expect(rebuild({ 8: happen })).rejects.toThrow(message);
    // The last two keep their old vectors, because the cause lies outside the pictures and must
    // not count as a failure of each. With 8 new and 2 old ones the library is mixed, hence no
    // recorded version.
    expect(vectorStates()).toEqual([...times(8, "ok new"), ...times(2, "ok old")]);
    expect(getStoredSpecVersion()).toBeNull();
  });
});

describe("an unfinished rebuild", () => {
  beforeEach(async () => {
    await archive(17);
    // The recorded version is that of the other model, so the library is stale from the outset.
    storeSpecVersion(B16_VERSION);
  });

  it.each([
    ["was cancelled", (cancel: () => void) => cancel()],
    ["was cut off by the exit", () => void taskManager.drain()],
  ])("that %s holds back comparisons, and goes on at the next start where it was", async (_, stop) => {
    await expect(rebuild({ 8: stop })).rejects.toThrow(TaskCancelledError);
    expect(assertVectorsAgree).toThrow("重新打开软件会自动继续");

    // Takes the place of a restart: the lane is emptied, so that the work goes on only through
    // `resumeRebuild`.
    await resetTaskLane();
    const embed = vi.spyOn(embeddingService, "embedFilesWithVersion");
    resumeRebuild();
    expect(assertVectorsAgree).toThrow("图库正在重新识别");
    const { result } = await taskEnd(getVectorSpaceStatus().rebuildTaskId!);

    expect(result).toMatchObject({ rebuilt: 17, total: 17 });
    // The 8 images done before the stop are not embedded again, 17 - 8 = 9, though the result
    // counts all 17.
    expect(embed).toHaveBeenCalledTimes(9);
    expect(vectorStates()).toEqual(times(17, "ok new"));
    expect(assertVectorsAgree).not.toThrow();
  });

  it("begins anew when another model may have written vectors since", async () => {
    await expect(rebuild({ 8: (cancel) => cancel() })).rejects.toThrow();
    // Between the stop and the next run the other model embeds a file. The first model is selected
    // again afterwards, so the names alone would agree, yet the 8 finished images can no longer be
    // relied on and all 17 are embedded.
    await embeddingService.selectModel("clip-b16q");
    await embeddingService.embedFile(fileOf(1));
    await embeddingService.selectModel("clip-b32q");

    const embed = vi.spyOn(embeddingService, "embedFilesWithVersion");
    await rebuild();

    expect(embed).toHaveBeenCalledTimes(17);
  });

  it("has nothing left to do when the task that it lets pass has finished the work", async () => {
    const embed = vi.spyOn(embeddingService, "embedFilesWithVersion");
    // Submitted first, but it gives way to the run after it, which does the same work. When its
    // turn comes again, it has to look at what is still to be done instead of going through its
    // earlier list.
    const { promise } = taskManager.submit(new RebuildVectorsTask());

    await Promise.all([promise, rebuildWithoutPending()]);

    // Once for all, and once more for those that had only been prepared when the other came.
    expect(embed.mock.calls.length).toBeLessThan(17 + 17);
    expect(vectorStates()).toEqual(times(17, "ok new"));
  });

  it("lets another task pass", async () => {
    const ended: string[] = [];
    const { promise } = taskManager.submit(new RebuildVectorsTask());
    // Second in the queue, yet it must end first: a long rebuild does not keep other tasks waiting
    // until it is through.
    const other = taskManager.submit({ type: "export", run: async () => ended.push("export") });

    await Promise.all([promise.then(() => ended.push("rebuild")), other.promise]);

    expect(ended).toEqual(["export", "rebuild"]);
    expect(vectorStates()).toEqual(times(17, "ok new"));
  });
});

it("takes a library for consistent that was filled with one model from the beginning", async () => {
  await makeImage(fileOf(1));
  // No version is stored by the test itself. After this one picture the status names the model in
  // use and finds the library consistent.
  await embeddingService.embedFile(fileOf(1));

  expect(getVectorSpaceStatus()).toMatchObject({ stale: false, storedSpecVersion: B32_VERSION });
});

describe("two models", () => {
  // Starts from a consistent library: 17 vectors and the version of the model in use.
  beforeEach(async () => {
    await archive(17);
    storeSpecVersion(B32_VERSION);
  });

  it("leave the library stale after a cancelled rebuild and a switch back", async () => {
    await embeddingService.selectModel("clip-b16q");
    await expect(rebuild({ 8: (cancel) => cancel() })).rejects.toThrow();
    await embeddingService.selectModel("clip-b32q");

    // Now 8 vectors are from one model and 9 from the other. If the old version were still
    // recorded, the switch back would make it match and hide the mixture, so it has to be null.
    expect(vectorStates()).toEqual([...times(8, "ok new"), ...times(9, "ok old")]);
    expect(getVectorSpaceStatus()).toMatchObject({ stale: true, storedSpecVersion: null });
  });

  it("leave it stale once it has been found so", async () => {
    await embeddingService.selectModel("clip-b16q");
    // This call is more than a check. Once the library has been found stale, going back to the
    // model that was recorded does not undo it.
    expect(getVectorSpaceStatus()).toMatchObject({ stale: true, specVersion: B16_VERSION });
    await embeddingService.selectModel("clip-b32q");

    expect(getVectorSpaceStatus().stale).toBe(true);
  });

  // The keys are counts of finished images, the values the model selected at that point; last
  // comes the version that all vectors must end up with. The second row switches after image 17,
  // when the work seems done, and the third ends with the model it began with.
  it.each([
    ["in the middle", { 8: "clip-b16q" }, B16_VERSION],
    ["after the last image", { 17: "clip-b16q" }, B16_VERSION],
    ["there and back", { 8: "clip-b16q", 16: "clip-b32q" }, B32_VERSION],
  ])("never mix when the user switches %s: the run starts over", async (_, switches, specVersion) => {
    // `Object.entries` turns the counts into strings, so `done` has to be converted before each
    // lookup.
    const waiting = new Map(Object.entries(switches));
    const makers: string[] = [];
    // Bound before the spy takes its place; called through the service, the mock would end up
    // calling itself.
    const embed = embeddingService.embedFilesWithVersion.bind(embeddingService);
    vi.spyOn(embeddingService, "embedFilesWithVersion").mockImplementation(async (paths) => {
      const made = await embed(paths);
      // "5.png" sets `makers[4]`. An image that is embedded again overwrites its entry, so what
      // remains is the version that made its last vector.
      for (const path of paths) makers[Number.parseInt(basename(path), 10) - 1] = made.specVersion;
      return made;
    });

    const result = await runTask(new RebuildVectorsTask(), {
      onProgress({ done }) {
        const modelId = waiting.get(String(done));
        // `delete` is true only the first time, so a run that starts over does not switch again at
        // the same count. The switch is not awaited: it happens while the run goes on.
        if (waiting.delete(String(done))) void embeddingService.selectModel(modelId!);
      },
    });

    // Images done before a switch are not counted twice: with one at 8, the result says 17 and not
    // 25.
    expect(result).toEqual({ rebuilt: 17, failed: 0, total: 17, specVersion });
    expect(makers).toEqual(times(17, specVersion));
    expect(getVectorSpaceStatus().stale).toBe(false);
  });

  it("are not confused when the settings name a tier that was never loaded", async () => {
    // Changes the setting alone, without `selectModel` or a reload. The vectors then made must not
    // pass for those of the tier that the settings name.
    settingsService.update({ embeddingModelId: "clip-b16q" });
    await rebuild();
    expect(getVectorSpaceStatus().stale).toBe(true);
  });

  it("are told apart by their files", async () => {
    const embeddingModelPath = join(tempDir(), "mine.onnx");
    settingsService.update({ embeddingModelPath });
    // The path stays the same and only the content of the file is replaced. Writing equal bytes
    // again keeps the library current; a different model under the same name makes it stale.
    const isStaleWith = async (model: Buffer) => {
      await writeFile(embeddingModelPath, model);
      await embeddingService.reload();
      return getVectorSpaceStatus().stale;
    };

    await isStaleWith(imageTower());
    await rebuild();

    expect(await isStaleWith(imageTower())).toBe(false);
    expect(await isStaleWith(imageTower(1))).toBe(true);
  });

  it("are one when the same model is loaded again", async () => {
    // A reload in the middle of the run that brings back the same model is no switch: no image
    // fails and the vectors still agree.
    expect(await rebuild({ 8: () => embeddingService.reload() })).toMatchObject({ rebuilt: 17, failed: 0 });
    expect(getVectorSpaceStatus().stale).toBe(false);
  });
});

it.each([
  ["its file's hash alone", () => hashService.sha256(join(embeddingService.modelsDir(), B32_FILE))],
  ["nothing", async () => ""],
])(
  "makes vectors anew, once, that are from an earlier input and name the model by %s",
  async (_, identity) => {
    await archive(2);
    // The version is the current one in both rows, so only the identity in the second argument can
    // show that the vectors have to be made anew.
    storeSpecVersion(B32_VERSION, await identity());

    await embeddingService.reload();
    expect(getVectorSpaceStatus()).toMatchObject({ stale: true, specVersion: B32_VERSION });

    await rebuild();
    // The second reload shows that the rebuild has recorded an identity which is recognised;
    // otherwise the library would be stale again at each start.
    await embeddingService.reload();
    expect([getVectorSpaceStatus().stale, ...vectorStates()]).toEqual([false, "ok new", "ok new"]);
  },
);

describe("a cloud service", () => {
  let apiEndpoint: string;

  beforeEach(async () => {
    await archive(3);
    // The request decides the answer: the key "wrong" gets a 401, the model "wide" a vector of
    // 1024 numbers, which does not fit the library, and anything else one of 512, which does.
    const cloud = await startEmbeddingCloud(({ headers, body }) => {
      if (headers.authorization === "Bearer wrong") return new Response("Invalid API-key", { status: 401 });
      return cloudAnswers.aliyun(Array(JSON.parse(body).model === "wide" ? 1024 : 512).fill(1));
    });
    apiEndpoint = cloud.endpoint;
  });

  // Lays `config` over a configuration that works, so each test names only what it changes, and
  // reloads for the service to take it up.
  function configure(config: Partial<CloudProviderConfig>) {
    const aliyun = { apiKey: "sk-1", apiSecret: "", apiEndpoint, modelName: "", ...config };
    settingsService.update({ embeddingProvider: "aliyun", embeddingCloudConfigs: { aliyun } });
    return embeddingService.reload();
  }

  it.each([
    [{ apiKey: "wrong" }, "阿里云 API 错误 (401)"],
    [{ modelName: "wide" }, "与图库不兼容"],
  ])("with %j fails the rebuild and costs no vector; the correction rebuilds", async (config, cause) => {
    await configure(config);
    await expect(rebuild()).rejects.toThrow(cause);
    // Both faults lie with the service and would hit every picture alike. So the run fails as a
    // whole and turns no image pending.
    expect(vectorStates()).toEqual(times(3, "ok old"));

    await configure({});
    // A missing id would mean that nothing was submitted, so the library must still count as stale
    // after the failed run.
    await taskEnd(autoRebuildIfStale("test").taskId!);
    expect(vectorStates()).toEqual(times(3, "ok new"));
  });

  it("is asked for one picture at a time, so that a change waits for no other", async () => {
    let change: Promise<number> | undefined;
    const { endpoint, requests } = await startEmbeddingCloud(() => {
      // `??=` asks for the lane once, during the first request. The callback notes how many
      // requests had been made when its turn came: 1 of the 3, so it waited for the picture under
      // way and no more.
      change ??= taskManager.runExclusively(() => requests.length);
      return cloudAnswers.aliyun(Array(512).fill(1));
    });
    await configure({ apiEndpoint: endpoint });

    await rebuild();

    expect([await change, requests.length]).toEqual([1, 3]);
  });

  it("keeps the vectors that were paid for, also those that do not name their model", async () => {
    await configure({});
    // Stored without the second argument, which would identify the model. The reload has to accept
    // the library nevertheless, as a new run would have to be paid for.
    storeSpecVersion(embeddingService.getSpecVersion());

    await embeddingService.reload();

    expect(getVectorSpaceStatus().stale).toBe(false);
  });

  // Another key leads to the same model, so the vectors stay comparable. Another model name or
  // endpoint may stand for a different model, so they do not.
  it.each([
    [{ apiKey: "sk-2" }, false],
    [{ modelName: "other" }, true],
    [{ apiEndpoint: "https://gateway.example/embeddings" }, true],
  ])("changed to %j leaves the library stale: %s", async (config, stale) => {
    await configure({});
    await rebuild();

    await configure(config);

    expect(getVectorSpaceStatus().stale).toBe(stale);
  });
});

describe("the automatic rebuild", () => {
  it("is submitted once, and not for a consistent library", async () => {
    await archive(1);
    // Keeps the lane busy, so that the first rebuild is still waiting when the second call comes.
    // That call starts nothing and returns the id of the waiting task.
    const freeLane = await occupyLane();

    const { started, taskId } = autoRebuildIfStale("test");
    expect([started, autoRebuildIfStale("test")]).toEqual([true, { started: false, taskId }]);
    expect(assertVectorsAgree).toThrow("图库正在重新识别");

    await freeLane();
    await taskEnd(taskId!);
    expect(autoRebuildIfStale("test")).toEqual({ started: false, taskId: null });
  });

  it("does not judge the library by a model that does not load", async () => {
    storeSpecVersion(B32_VERSION);
    // The file is there but holds no model, so selecting it gets as far as loading and fails at
    // that.
    await installTinyModel(shell.info.userDataDir, { modelId: "clip-b16q", vision: Buffer.from("damaged") });

    const embedding = await request("embedding:select-model", { modelId: "clip-b16q" });

    // The failed load is an answer and not an error: the request resolves with the reason, and the
    // pages are told the same by an event. The recorded version stays, and no rebuild is
    // submitted.
    expect(embedding).toMatchObject({ available: false, reason: expect.stringContaining("模型加载失败：") });
    expect(testShell().events.at(-1)).toMatchObject({
      channel: "capabilities:changed",
      payload: { embedding },
    });
    expect(getVectorSpaceStatus()).toMatchObject({
      stale: false,
      storedSpecVersion: B32_VERSION,
      rebuildTaskId: null,
    });
  });

  // The automatic start declines in silence, as nobody asked for it, while a page that asks gets
  // an error code. Neither leaves a task in the list.
  it("is not submitted on a host's rows, and neither is a requested one", async () => {
    useRemoteLibrary();

    expect(autoRebuildIfStale("test")).toEqual({ started: false, taskId: null });
    await expect(request("embedding:rebuild-vectors")).rejects.toMatchObject({ code: "E_REMOTE_READONLY" });
    expect(taskManager.list()).toEqual([]);
  });
});

it("tells the pages which file a download's progress belongs to", async () => {
  // The download below is made up, so its digest cannot be that of the real file.
  waiveDigest(getEmbeddingModelSpec("clip-b16q").tokenizer.merges);
  const merges = "a b\n".repeat(1000);
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(merges));

  await request("embedding:download-model-file", { modelId: "clip-b16q", kind: "merges" });

  // `done` counts bytes: 1000 lines of 4 ASCII characters make 4000, equal to the string's length.
  // The response states no length, so `total` is 0.
  expect(testShell().events.at(-1)).toEqual({
    channel: "embedding:download-progress",
    payload: { modelId: "clip-b16q", kind: "merges", done: merges.length, total: 0 },
  });
});
