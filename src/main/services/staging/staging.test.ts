/*
 * Exercises staging against real folders on disk: how names are kept apart, which files and paths
 * are refused, and when folders are removed. The modules under test keep their sessions, holds and
 * export folders in module-wide registries, so every test ends with a sweep that empties them of
 * whatever is not held or still being filled. File system calls run for real except where a test
 * overrides a single one, and the sweeper's tests move a fake clock instead of waiting.
 */
import { existsSync, mkdirSync, symlinkSync, truncateSync } from "node:fs";
import { rm, statfs } from "node:fs/promises";
import { basename, join } from "node:path";
import { loggedMessages } from "@kit/log";
import { tempDir } from "@kit/temp";
import { listFiles, readTree, systemError, type Tree, writeTree } from "@kit/tree";
import { MAX_IMAGE_SIZE_BYTES } from "@shared/constants";
import { shell } from "@shell/index";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  assertRoomForUpload,
  beginStageSession,
  cleanupStage,
  holdStageDir,
  isSharedTempPath,
  isValidStageDir,
  pickStageDir,
  purgeTempArtifacts,
  registerExportTmpDir,
  resumeStageSession,
  stageFilesFromPaths,
  stageRoot,
  startTempSweeper,
  stopTempSweeper,
  sweepStaleTempArtifacts,
  TEMP_ARTIFACT_MAX_IDLE_MS,
  touchStageSession,
  validateStageFilename,
} from ".";

// With `spy` the real functions keep working, yet a test can replace the result of one call, as is
// done below for `statfs` and `rm`.
vi.mock("node:fs/promises", { spy: true });

// The registries outlive a test's temporary folder.
afterEach(() => sweepStaleTempArtifacts(-Infinity));

/**
 * The paths come back in the order of the keys, on which the tests rely when they compare results
 * by position.
 */
function sources(files: Tree): string[] {
  const folder = writeTree(tempDir(), files);
  return Object.keys(files).map((file) => join(folder, file));
}

describe("staging files", () => {
  // In the first row the second a.png becomes a_1.png, so the third file finds its own name taken
  // and becomes a_1_1.png. The other rows expect names to clash even when they differ just in case
  // or in the encoding of an accent, while each keeps its own spelling.
  it.each([
    ["equal names", ["x/a.png", "y/a.png", "a_1.png"], ["a.png", "a_1.png", "a_1_1.png"]],
    [
      "names that differ in case",
      ["x/Cat.png", "y/cat.PNG", "cat_1.jpg"],
      ["Cat.png", "cat_1.PNG", "cat_1.jpg"],
    ],
    ["two spellings of an accent", ["x/\u00e9.png", "y/e\u0301.png"], ["\u00e9.png", "e\u0301_1.png"]],
  ])("keeps %s apart", async (_, paths, names) => {
    const stageDir = pickStageDir();

    const { staged } = await stageFilesFromPaths(
      stageDir,
      sources(Object.fromEntries(paths.map((path) => [path, path]))),
    );

    expect(staged.map(({ filename }) => filename)).toEqual(names);
    // Each file contains its own source path, so this also proves that no two contents were
    // swapped.
    expect(readTree(stageDir)).toEqual(Object.fromEntries(names.map((name, index) => [name, paths[index]])));
  });

  it("names each file that it leaves out with the reason, and overwrites nothing", async () => {
    // The file is there before the call, so the set of names, which starts empty, does not know
    // it. The clash shows up in the copy itself, as EEXIST.
    const stageDir = writeTree(pickStageDir(), { "taken.png": "first" });
    const paths = sources({ "huge.png": "", photo: "x", "taken.png": "second", "PHOTO.JPG": "ok" });
    // Stretches the empty file to one byte above the limit without writing the content out.
    truncateSync(paths[0]!, MAX_IMAGE_SIZE_BYTES + 1);

    expect(await stageFilesFromPaths(stageDir, [join(tempDir(), "gone.png"), ...paths])).toEqual({
      staged: [{ filename: "PHOTO.JPG", sizeBytes: 2 }],
      skipped: [
        { filename: "gone.png", sizeBytes: 0, reason: "文件不存在或不可读" },
        { filename: "huge.png", sizeBytes: MAX_IMAGE_SIZE_BYTES + 1, reason: "超过 50MB 上限" },
        { filename: "photo", sizeBytes: 1, reason: "不支持的格式" },
        { filename: "taken.png", sizeBytes: 6, reason: expect.stringMatching(/^拷贝失败：EEXIST/) },
      ],
    });
    expect(readTree(stageDir)).toEqual({ "PHOTO.JPG": "ok", "taken.png": "first" });
  });

  describe("on a disk with little room", () => {
    const files = { "a.png": "aaaa", "b.png": "bb", "c.png": "cccc" };
    // A block size of 1 makes the number of blocks the number of bytes. It answers one query only,
    // so each check needs its own call.
    const free = (bytes: number) =>
      vi.mocked(statfs).mockResolvedValueOnce({ bavail: bytes, bsize: 1 } as never);

    it("copies nothing of a batch that does not fit, and names the disk", async () => {
      const stageDir = pickStageDir();
      // The files take 4 + 2 + 4 = 10 bytes and would fit into 11, so the refusal shows that more
      // than their bare sum is demanded.
      free(11);

      // The error has to get past the catch in `stageFile`, or the files would merely be listed as
      // skipped.
      await expect(stageFilesFromPaths(stageDir, sources(files))).rejects.toThrow(
        `磁盘空间不足：需要约 1MB，剩余 0MB（${shell.info.tempDir}）`,
      );
      expect(listFiles(stageDir)).toEqual([]);
    });

    it("takes no upload that would fill the host's disk", async () => {
      const stageDir = await beginStageSession();
      // With 500 MiB and 9 bytes free, an upload of 9 bytes leaves exactly 500 MiB and passes; one
      // of 10 bytes would leave a byte less and fails.
      free(500 * 2 ** 20 + 9);
      await assertRoomForUpload(stageDir, 9);
      free(500 * 2 ** 20 + 9);
      await expect(assertRoomForUpload(stageDir, 10)).rejects.toMatchObject({ code: "E_FS_DISK_FULL" });
    });
  });

  // The limit itself is still allowed. The oversized a.bmp is refused for its format, which
  // therefore takes precedence over the size, and ".png" counts as a name without an extension.
  // SVG passes here because the caller lists it.
  it.each([
    ["a.png", MAX_IMAGE_SIZE_BYTES, undefined, null],
    ["a.bmp", MAX_IMAGE_SIZE_BYTES + 1, undefined, "不支持的格式"],
    [".png", 1, undefined, "不支持的格式"],
    ["a.svg", 1, ["png", "svg"], null],
  ])("judges %s of %i bytes", (filename, sizeBytes, extensions, reason) => {
    expect(validateStageFilename(filename, sizeBytes, extensions)).toBe(reason);
  });
});

describe("temporary paths", () => {
  // Joined by hand, since `join` would resolve the ".." in one of the paths before the code under
  // test sees it.
  const inTemp = (path: string) => `${shell.info.tempDir}/${path}`;
  let outside: string;

  beforeEach(() => {
    outside = writeTree(tempDir(), { "secret.png": "secret", "stg-2/mine.png": "mine" });
    mkdirSync(inTemp("gravomi-import/stg-1"), { recursive: true });
    // This link and the two below have acceptable names and places but lead outside, so a check of
    // the text alone would let them through.
    symlinkSync(outside, inTemp("gravomi-import/stg-link"));
    symlinkSync(join(outside, "secret.png"), inTemp("gravomi-import/stg-1/link.png"));
    symlinkSync(outside, inTemp("gravomi-dedupe-export-1"));
  });

  // A staging folder needs the prefix and a real place inside the staging root, but need not
  // exist. Files are shared only directly inside it, so stg-1/deep/a.png is refused, whereas an
  // export folder shares at any depth. The path with ".." comes out as stg-3 beside the root:
  // right name, wrong place.
  it.each([
    ["gravomi-import/stg-1", true, true],
    ["gravomi-import/stg-not-yet", true, true],
    ["gravomi-import/stg-1/a.png", false, true],
    ["gravomi-import/stg-1/deep/a.png", false, false],
    ["gravomi-import/stg-1/link.png", false, false],
    ["gravomi-import/stg-link", false, false],
    ["gravomi-import/stg-1/../../stg-3", false, false],
    ["gravomi-import/other", false, false],
    ["gravomi-import", false, false],
    ["gravomi-gallery-export-1/deep/a.png", false, true],
    ["gravomi-dedupe-export-1/secret.png", false, false],
    ["other/gravomi-gallery-export-1", false, false],
    ["", false, false],
  ])("judges %j: staging folder %s, shared %s", (path, isValid, isShared) => {
    expect([isValidStageDir(inTemp(path)), isSharedTempPath(inTemp(path))]).toEqual([isValid, isShared]);
  });

  it("removes a staging folder on request, and never anything else", async () => {
    await cleanupStage(inTemp("gravomi-import/stg-1"));
    // As text this is a folder below the staging root, so it is accepted and nothing is there to
    // remove. The system would follow stg-link first and arrive at the real stg-2 outside, which
    // is why the resolved path must be the one deleted.
    await cleanupStage(inTemp(`gravomi-import/stg-link/../${basename(outside)}/stg-2`));
    // In turn: the right name outside the root, a link that leads out, and the root itself, which
    // lacks the prefix.
    for (const dir of [join(outside, "stg-2"), inTemp("gravomi-import/stg-link"), stageRoot()]) {
      await expect(cleanupStage(dir)).rejects.toMatchObject({ code: "E_INVALID_STAGE_DIR" });
      await expect(resumeStageSession(dir)).rejects.toMatchObject({ code: "E_INVALID_STAGE_DIR" });
    }

    expect(existsSync(inTemp("gravomi-import/stg-1"))).toBe(false);
    expect(listFiles(outside)).toEqual(["secret.png", "stg-2/mine.png"]);
  });

  it("purges at start-up what an earlier run left, and follows no link", () => {
    const files = [
      "gravomi-import/stg-1/a.png",
      "gravomi-convert-export-1",
      "gravomi-gallery-export-2/a.png",
      "gravomi-removebg-1/0.mask",
    ];
    // These join the links from `beforeEach`, so the purge also meets links to the outside folder,
    // both in the staging root and beside it.
    writeTree(shell.info.tempDir, Object.fromEntries([...files, "other/a.png"].map((file) => [file, ""])));

    purgeTempArtifacts();

    expect(listFiles(shell.info.tempDir)).toEqual(["other/a.png"]);
    // The links are gone, but the two files they led to remain.
    expect(listFiles(outside)).toHaveLength(2);
  });
});

describe("the sweeper", () => {
  // Only the clock and the intervals are faked; the removals that the tests await are real.
  beforeEach(() => void vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"] }));
  afterEach(() => void vi.useRealTimers());

  // Moves the clock without firing any timer, then runs one pass directly. With 0 it sweeps at the
  // present time.
  function sweepAfter(ms: number): Promise<number> {
    vi.setSystemTime(Date.now() + ms);
    return sweepStaleTempArtifacts(TEMP_ARTIFACT_MAX_IDLE_MS);
  }

  it("removes the folders that have been idle for longer than the limit", async () => {
    const [idle, touched, exported, foreign] = [
      await beginStageSession(),
      await beginStageSession(),
      tempDir(),
      tempDir(),
    ];
    const markComplete = registerExportTmpDir(exported);
    // Touching an unknown folder must not register it, or the last pass would remove it as well.
    touchStageSession(foreign);
    vi.setSystemTime(Date.now() + 10 * TEMP_ARTIFACT_MAX_IDLE_MS);
    for (const dir of [idle, touched]) touchStageSession(dir);
    // The export folder is spared although ten limits have passed, because it counts as still
    // being filled until `markComplete`.
    expect(await sweepAfter(0)).toBe(0);
    markComplete();

    // Idle for exactly the limit is not yet too long; one more millisecond is, which then takes
    // `idle` and `exported`.
    expect(await sweepAfter(TEMP_ARTIFACT_MAX_IDLE_MS)).toBe(0);
    touchStageSession(touched);
    expect(await sweepAfter(1)).toBe(2);

    expect([idle, touched, exported, foreign].filter(existsSync)).toEqual([touched, foreign]);
  });

  it("spares a folder until its last user has let go, and counts the idle time from then", async () => {
    const dir = await beginStageSession();
    // The trailing slash checks that both spellings count as holds on the same folder.
    const [releaseBoard, releaseTask] = [holdStageDir(dir), holdStageDir(`${dir}/`)];

    releaseBoard();
    // Letting go twice must not use up the other user's hold.
    releaseBoard();
    expect(await sweepAfter(10 * TEMP_ARTIFACT_MAX_IDLE_MS)).toBe(0);
    releaseTask();

    // The array is evaluated in order, so the second pass runs one millisecond after the first has
    // ended.
    expect([await sweepAfter(TEMP_ARTIFACT_MAX_IDLE_MS), await sweepAfter(1)]).toEqual([0, 1]);
  });

  it("opens a swept upload session again, even while it is being removed", async () => {
    const dir = writeTree(await beginStageSession(), { "old.png": "old" });

    // Deliberately not awaited: the pass runs up to its first removal before it returns, so the
    // resumption meets a removal in progress and has to wait for it before it creates the folder
    // anew.
    const sweep = sweepAfter(TEMP_ARTIFACT_MAX_IDLE_MS + 1);
    await resumeStageSession(dir);
    writeTree(dir, { "next.png": "next" });
    await sweep;

    // Either mistake would show: old.png if the folder had been reused before the removal ended,
    // no next.png if the removal had caught the new file.
    expect(listFiles(dir)).toEqual(["next.png"]);
    expect(await sweepAfter(TEMP_ARTIFACT_MAX_IDLE_MS + 1)).toBe(1);
  });

  it("tries a folder that it could not remove again", async () => {
    const dir = await beginStageSession();
    vi.mocked(rm).mockRejectedValueOnce(systemError("EBUSY"));

    // The session stays with its old time of activity, so the second pass finds it due at once,
    // and by then `rm` works again.
    expect([await sweepAfter(TEMP_ARTIFACT_MAX_IDLE_MS + 1), await sweepAfter(0)]).toEqual([0, 1]);
    expect(loggedMessages("WARN")).toEqual([
      `[import] 清扫上传会话失败 ${dir}: 文件正被其他程序占用，请关闭那个程序后重试`,
    ]);
  });

  it("leaves out the first turn after the machine has slept", () => {
    const endIdleHolders = vi.fn();
    const stop = startTempSweeper(endIdleHolders);

    // Jumps eight hours without a turn, as sleep does. Of the two turns that follow, the first
    // sees the gap and skips its pass; the second comes ten minutes later and calls the holders
    // once.
    vi.setSystemTime(Date.now() + 4 * TEMP_ARTIFACT_MAX_IDLE_MS);
    vi.advanceTimersByTime(2 * 600_000);
    stop();

    expect(endIdleHolders).toHaveBeenCalledOnce();
  });

  it("runs on one timer until it is stopped", async () => {
    const dir = await beginStageSession();
    startTempSweeper();
    // The second start has to clear the first timer, or the count below would be 1.
    startTempSweeper();

    // At the turn after exactly two hours the folder is still spared, so one more interval is
    // needed.
    vi.advanceTimersByTime(TEMP_ARTIFACT_MAX_IDLE_MS + 600_000);
    stopTempSweeper();

    expect(vi.getTimerCount()).toBe(0);
    // The timer does not wait for its pass, so the removal may still be running here.
    await expect.poll(() => existsSync(dir)).toBe(false);
  });
});
