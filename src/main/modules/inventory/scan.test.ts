import { randomUUID } from "node:crypto";
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { readdir, writeFile } from "node:fs/promises";
import { join, normalize, sep } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { makeImage } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { useRemoteLibrary } from "@kit/remote";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { listFiles, readTree, systemError, writeTree } from "@kit/tree";
import { tempPathBeside } from "@main/lib/files";
import { dbService } from "@main/services/db";
import { embeddingService } from "@main/services/embedding";
import { hashService } from "@main/services/hash";
import { ingestRepository } from "@main/services/ingest";
import { TaskCancelledError } from "@main/services/task";
import { vectorStore } from "@main/services/vector";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { SyncTask, syncService } from "./index";
import { submitSyncTask } from "./task";

vi.mock("node:fs/promises", { spy: true });
afterEach(() => vi.resetAllMocks());

const NO_DIFFERENCES = { missing: [], moved: [], unregistered: [], copies: [], nonStandard: [] };

const scan = () => runTask(new SyncTask());

let root: string;
beforeEach(() => {
  root = useLibraryRoot();
});

describe("comparing disk and records", () => {
  it("tells missing, moved, unregistered and oddly named files apart", async () => {
    const [edited, lost, moved] = [
      await archiveDesign({ id: 1 }),
      await archiveDesign({ id: 2 }),
      await archiveDesign({ id: 3 }),
    ];
    writeFileSync(join(root, edited), "other content");
    rmSync(join(root, lost));
    renameSync(join(root, moved), join(root, "renamed.png"));
    const filename = "A_T_DOG_000009-restored-1759000000000-1.JPG";
    writeTree(root, { [`恢复待补录/${filename}`]: "new", "A/dog.png": "odd", "A/notes.txt": "" });

    const report = await scan();

    expect(report).toMatchObject({
      archivedCount: 3,
      damaged: [edited],
      missing: [{ imageId: 2, name: "A_T_000002", filePath: lost }],
      moved: [{ imageId: 3, name: "A_T_000003", oldRelPath: moved, newRelPath: "renamed.png" }],
      unregistered: [
        {
          relPath: join("恢复待补录", filename),
          filename,
          sizeBytes: 3,
          parsed: { groupCode: "DOG", seq: 9 },
        },
      ],
      nonStandard: [normalize("A/dog.png")],
    });
    expect(syncService.lastReport).toBe(report);
  });

  it("lets each record follow its picture when files were renamed to close a gap", async () => {
    const paths = [];
    for (const id of [1, 2, 3, 4]) paths.push(await archiveDesign({ id }));
    rmSync(join(root, paths[0]!));
    for (const seq of [1, 2, 3]) renameSync(join(root, paths[seq]!), join(root, paths[seq - 1]!));

    const { missing, moved } = await scan();
    expect([missing, moved].map((rows) => rows.map(({ imageId }) => imageId))).toEqual([[1], [2, 3, 4]]);

    // The seller keeps the lost design's record.
    const choices = { removeMissing: [], registerUnregistered: [], updateMoved: [2, 3, 4] };
    expect(await syncService.applyResolutions(choices)).toMatchObject({ updated: 3 });
    expect(rowsOf(dbService, "images").map((row) => row.file_path)).toEqual([paths[3], ...paths.slice(0, 3)]);
    expect(await scan()).toMatchObject({ ...NO_DIFFERENCES, missing: [{ imageId: 1 }] });

    expect(await syncService.applyResolutions({ ...choices, removeMissing: [1] })).toMatchObject({
      removed: 1,
    });
    expect(await scan()).toMatchObject(NO_DIFFERENCES);
  });

  it("lets a record follow its picture to the place of a lost design of equal size", async () => {
    const [lost, kept] = [await archiveDesign({ id: 1 }), await archiveDesign({ id: 2 })];
    truncateSync(join(root, kept), 5000);
    const file_hash = await hashService.sha256(join(root, kept));
    dbService.connection.exec(
      `UPDATE images SET size_bytes = 5000; UPDATE images SET file_hash = '${file_hash}' WHERE id = 2`,
    );
    renameSync(join(root, kept), join(root, lost));

    expect(await scan()).toMatchObject({
      missing: [{ imageId: 1 }],
      moved: [{ imageId: 2, newRelPath: lost }],
    });
  });

  it("notices an exchange of two files of equal size by their times", async () => {
    const [a, b] = [await archiveDesign({ id: 1 }), await archiveDesign({ id: 2 })];
    for (const [index, path] of [a, b].entries()) {
      truncateSync(join(root, path), 5000);
      utimesSync(join(root, path), index * 0.7, 0.123 + index * 0.7);
      const file_hash = await hashService.sha256(join(root, path));
      dbService.connection
        .prepare("UPDATE images SET file_hash = ?, size_bytes = 5000 WHERE id = ?")
        .run(file_hash, index + 1);
    }
    expect(await scan()).toMatchObject(NO_DIFFERENCES);

    renameSync(join(root, a), join(root, "c"));
    renameSync(join(root, b), join(root, a));
    renameSync(join(root, "c"), join(root, b));

    const { moved } = await scan();
    expect(moved).toMatchObject([
      { imageId: 1, newRelPath: b },
      { imageId: 2, newRelPath: a },
    ]);
    await syncService.applyResolutions({ removeMissing: [], registerUnregistered: [], updateMoved: [1, 2] });
    expect(rowsOf(dbService, "images").map((row) => row.file_path)).toEqual([b, a]);
  });

  it("takes over a design that was edited in its folder", async () => {
    const path = await archiveDesign({ id: 1 });
    const thumbnail = join(root, "_thumbnails/A/T/A_T_000001.webp");
    await scan();
    const before = readFileSync(thumbnail);
    await makeImage(join(root, path), { seed: 9, width: 30, height: 20 });

    vi.mocked(writeFile).mockRejectedValueOnce(systemError("ENOSPC"));
    await expect(scan()).rejects.toThrow("ENOSPC");
    expect(await scan()).toMatchObject({ ...NO_DIFFERENCES, editedCount: 1, damaged: [] });
    expect(rowsOf(dbService, "images")).toMatchObject([
      { file_hash: await hashService.sha256(join(root, path)), width: 30, height: 20 },
    ]);
    expect(readFileSync(thumbnail).equals(before)).toBe(false);
    expect(await scan()).toMatchObject({ editedCount: 0 });
  });

  it.each([".png", ".jpg"])("shows a design again whose %s replacement a backup lacks", async (ending) => {
    const path = await archiveDesign({ id: 1 });
    const thumbnail = join(root, "_thumbnails/A/T/A_T_000001.webp");
    await scan();
    const before = readFileSync(thumbnail);
    // The old picture has come back from the trash.
    renameSync(join(root, path), join(root, "A/T/restored.png"));
    await makeImage(join(root, path.replace(".png", ending)), { seed: 9 });
    writeFileSync(thumbnail, "the replacement");

    expect((await scan()).moved).toMatchObject([{ imageId: 1 }]);
    await syncService.applyResolutions({ removeMissing: [], registerUnregistered: [], updateMoved: [1] });

    expect(readFileSync(thumbnail).equals(before)).toBe(true);
  });

  it("gives a new picture that lies over two designs to the first, and calls the other file its copy", async () => {
    const [first, second] = [await archiveDesign({ id: 1 }), await archiveDesign({ id: 2 })];
    await makeImage(join(root, first), { seed: 9, width: 30 });
    copyFileSync(join(root, first), join(root, second));

    expect(await scan()).toMatchObject({
      editedCount: 1,
      missing: [{ imageId: 2 }],
      copies: [{ relPath: second, name: "A_T_000001" }],
    });
  });

  it("keeps the record of a design that was saved in another format", async () => {
    const path = await archiveDesign({ id: 1, title: "标题" });
    rmSync(join(root, path));
    const saved = await makeImage(join(root, "A/T/组1/A_T_000001.webp"), { seed: 9 });
    // Another record's own file, edited as well.
    const other = await archiveDesign({ id: 2, file_path: "A/T/组1/A_T_000001.jpg" });
    await makeImage(join(root, other), { seed: 10 });

    expect(await scan()).toMatchObject({ ...NO_DIFFERENCES, editedCount: 2 });
    expect(rowsOf(dbService, "images")).toMatchObject([
      {
        title: "标题",
        format: "webp",
        file_hash: await hashService.sha256(saved),
        file_path: "A/T/组1/A_T_000001.webp",
      },
      { format: "jpeg", file_path: other },
    ]);
  });

  it("names a second copy after its design, and trashes it only while the design is there", async () => {
    const path = await archiveDesign({ id: 1 });
    copyFileSync(join(root, path), join(root, "A/T/A_T_000007.png"));
    const { copies, unregistered } = await scan();
    expect([copies, unregistered]).toEqual([[{ relPath: "A/T/A_T_000007.png", name: "A_T_000001" }], []]);

    const trash = () =>
      syncService.applyResolutions({
        removeMissing: [],
        registerUnregistered: [],
        updateMoved: [],
        trashCopies: copies.map(({ relPath }) => relPath),
      });
    renameSync(join(root, path), join(root, "away"));
    expect(await trash()).toMatchObject({ trashed: 0, failed: [{ item: "A/T/A_T_000007.png" }] });
    renameSync(join(root, "away"), join(root, path));
    expect(await trash()).toMatchObject({ trashed: 1, failed: [] });
    expect(existsSync(join(root, "A/T/A_T_000007.png"))).toBe(false);
    expect(await scan()).toMatchObject(NO_DIFFERENCES);
  });

  it("takes two spellings of one file for one path, and a real change of case for a move", async () => {
    openTestDb({
      groups: ["Dog", "cat", "fox"].map((name, index) => ({ id: index + 1, name, code: name.toUpperCase() })),
    });
    const [dog, cat, fox] = [
      await archiveDesign({ id: 1, group_id: 1 }),
      await archiveDesign({ id: 2, group_id: 2 }),
      await archiveDesign({ id: 3, group_id: 3 }),
    ];
    ingestRepository.updateImagePath(1, dog.replaceAll(sep, sep === "/" ? "\\" : "/"));
    for (const name of ["cat", "fox"])
      renameSync(join(root, "A/T", name), join(root, "A/T", name.toUpperCase()));
    const ignoresCase = existsSync(join(root, "A/T/cat"));
    // Where case counts, a link plays the disk that ignores it.
    if (!ignoresCase) symlinkSync("CAT", join(root, "A/T/cat"));

    expect(await scan()).toMatchObject({
      ...NO_DIFFERENCES,
      moved: ignoresCase ? [] : [{ oldRelPath: fox }],
    });
    expect([1, 2].map((id) => ingestRepository.findById(id)?.file_path)).toEqual([
      dog,
      cat.replace("cat", "CAT"),
    ]);
  });

  it("sweeps the temporary files of an earlier run, and no others", async () => {
    const inTheMaking = tempPathBeside("_proxy/a.png").replaceAll(sep, "/");
    const folders = ["_proxy", "_thumbnails/A/T", ".incoming", ".gravomi-library"];
    const left = folders.map((folder) => `${folder}/.${randomUUID()}.tmp`);
    writeTree(root, Object.fromEntries([...left, inTheMaking, "_covers/mine.tmp"].map((file) => [file, ""])));

    await scan();

    expect(listFiles(root)).toEqual(["_covers/mine.tmp", inTheMaking]);
  });

  it("neither enters reserved and hidden folders nor misses the designs in them", async () => {
    openTestDb({ groups: [{ id: 1, name: ".私藏" }] });
    await archiveDesign({ id: 1 });
    writeTree(root, { "_trash/a.png": "", "_proxy/a.png": "", "A/_covers/a.png": "", "A/._a.png": "" });

    expect(await scan()).toMatchObject(NO_DIFFERENCES);
  });

  it("follows no link, and misses no design behind one", async () => {
    await archiveDesign({ id: 1 });
    const elsewhere = join(writeTree(tempDir(), { "b.png": "" }), "A");
    renameSync(join(root, "A"), elsewhere);
    symlinkSync(elsewhere, join(root, "A"));
    symlinkSync(root, join(root, "loop"));
    symlinkSync(join(elsewhere, "../b.png"), join(root, "b.png"));

    expect(await scan()).toMatchObject(NO_DIFFERENCES);
  });

  it("misses no design below a folder that cannot be read", async () => {
    await archiveDesign({ id: 1 });
    rmSync(join(root, await archiveDesign({ id: 2, store_id: 2 })));
    const rootEntries = await readdir(root, { withFileTypes: true });
    vi.mocked(readdir)
      .mockResolvedValueOnce(rootEntries as never)
      .mockRejectedValueOnce(systemError("EACCES"));

    expect(await scan()).toMatchObject({ missing: [{ imageId: 2 }] });
  });

  it("calls no design lost that may lie in a file which cannot be read", async () => {
    const [moved, lost] = [await archiveDesign({ id: 1 }), await archiveDesign({ id: 2 })];
    rmSync(join(root, lost));
    renameSync(join(root, moved), join(root, "only-in-the-cloud.png"));
    const read = vi.spyOn(hashService, "sha256").mockRejectedValue(systemError("EIO"));

    expect(await scan()).toMatchObject({ missing: [{ imageId: 2 }], moved: [] });
    read.mockRestore();
    expect(await scan()).toMatchObject({ missing: [{ imageId: 2 }], moved: [{ imageId: 1 }] });
  });

  it("fails when the root is gone or cannot be read", async () => {
    await archiveDesign({ id: 1 });

    vi.mocked(readdir).mockRejectedValueOnce(systemError("EACCES"));
    await expect(scan()).rejects.toThrow("没有访问权限");

    rmSync(root, { recursive: true });
    await expect(scan()).rejects.toThrow(`图库文件夹不存在: ${root}`);
  });

  it("does not call a library in order whose drive has gone during the scan", async () => {
    await archiveDesign({ id: 1 });

    const interrupted = runTask(new SyncTask(), {
      onProgress: ({ message }) => message === "盘点完成" && rmSync(root, { recursive: true }),
    });

    await expect(interrupted).rejects.toThrow(`图库文件夹不存在: ${root}`);
  });

  it("keeps the previous report when it is cancelled", async () => {
    const previous = await scan();
    await archiveDesign({ id: 1 });

    const cancelled = runTask(new SyncTask(), {
      onProgress: ({ message }, cancel) => message === "盘点完成" && cancel(),
    });

    await expect(cancelled).rejects.toBeInstanceOf(TaskCancelledError);
    expect(syncService.lastReport).toBe(previous);
  });
});

describe("repairs", () => {
  it("makes missing thumbnails, and drops a JPEG only once its WebP is there", async () => {
    await archiveDesign({ id: 1 });
    await archiveDesign({ id: 2 });
    writeFileSync(join(root, await archiveDesign({ id: 3 })), "damaged");
    rmSync(join(root, await archiveDesign({ id: 4 })));
    const thumbnails = writeTree(join(root, "_thumbnails/A/T"), {
      "A_T_000001.webp": "current",
      ...Object.fromEntries([1, 2, 3, 4].map((seq) => [`A_T_00000${seq}.jpg`, "legacy"])),
    });

    expect(await scan()).toMatchObject({ thumbsRepaired: 1 });
    expect(readTree(thumbnails)).toEqual({
      "A_T_000001.webp": "current",
      "A_T_000002.webp": expect.stringContaining("WEBP"),
      "A_T_000003.jpg": "legacy",
      "A_T_000004.jpg": "legacy",
    });
  });

  it("computes the pending vectors that it can", async () => {
    writeFileSync(join(root, await archiveDesign({ id: 1 })), "damaged");
    rmSync(join(root, await archiveDesign({ id: 2 })));
    await archiveDesign({ id: 3 });
    await archiveDesign({ id: 4, vector_status: "ok" });
    expect(await scan()).toMatchObject({ vectorBackfilled: 0 });
    await useTinyModel();

    expect(await scan()).toMatchObject({ vectorBackfilled: 1 });
    expect(rowsOf(dbService, "images").map((row) => row.vector_status)).toEqual([
      "pending",
      "pending",
      "ok",
      "ok",
    ]);
    expect([...vectorStore.getMany([1, 2, 3, 4]).keys()]).toEqual([3]);
  });

  it("recognises no further picture once the disk is full", async () => {
    for (const id of [1, 2, 3]) await archiveDesign({ id });
    await useTinyModel();
    const embed = vi.spyOn(embeddingService, "embedFile");
    dbService.connection.pragma("max_page_count = 1");

    expect(await scan()).toMatchObject({ vectorBackfilled: 0, vectorFailure: "磁盘空间不足" });
    expect(embed).toHaveBeenCalledTimes(1);
  });

  it("asks a dead recognition service once, and not for each picture", async () => {
    for (const id of [1, 2, 3]) await archiveDesign({ id });
    await useTinyModel();
    const embed = vi.spyOn(embeddingService, "embedWorkingCopy").mockRejectedValue(new Error("请求超时"));

    expect(await scan()).toMatchObject({ vectorBackfilled: 0, vectorFailure: "请求超时", thumbsRepaired: 3 });
    expect(embed).toHaveBeenCalledTimes(1);
  });
});

it("names at start-up the folders that are gone, each once, or the root", async () => {
  const path = await archiveDesign({ id: 1 });
  openTestDb({ images: [{ id: 2, store_id: 2 }] });
  mkdirSync(join(root, "B/T"), { recursive: true });
  const fine = { ok: true, anomalies: [] };
  expect(await syncService.startupCheck()).toEqual(fine);

  const missing = { ok: false, anomalies: ["目录缺失: 店铺1(A) / 品类1(T)"] };
  renameSync(join(root, "A"), join(root, "一店"));
  expect([await syncService.startupCheck(), await syncService.startupCheck()]).toEqual([missing, fine]);
  renameSync(join(root, "一店"), join(root, "A"));
  expect(await syncService.startupCheck()).toEqual(fine);

  // The inventory has followed the folder to its new name.
  renameSync(join(root, "A"), join(root, "一店"));
  ingestRepository.updateImagePath(1, path.replace("A", "一店"));
  expect(await syncService.startupCheck()).toEqual(fine);

  rmSync(root, { recursive: true });
  expect(await syncService.startupCheck()).toEqual({ ok: false, anomalies: [`图库文件夹不存在: ${root}`] });
});

it("never holds a host's records against this machine's disk", async () => {
  const db = openTestDb({ images: [{ id: 1 }] });
  useRemoteLibrary();
  const refusal = expect.objectContaining({ code: "E_REMOTE_READONLY" });

  expect(await syncService.startupCheck()).toEqual({ ok: true, anomalies: [] });
  expect(submitSyncTask).toThrow(refusal);
  await expect(scan()).rejects.toEqual(refusal);
  await expect(
    syncService.applyResolutions({ removeMissing: [1], updateMoved: [], registerUnregistered: [] }),
  ).rejects.toEqual(refusal);
  expect([rowsOf(db, "images").length, listFiles(root)]).toEqual([1, []]);
});
