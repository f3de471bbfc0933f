/*
 * Runs the trash channels through `request` against real files in a library folder, and checks
 * both the answer and what is left on disk. Before each test comes a new root and a registration
 * of the handlers. Most tests write a tree of trashed files with their sidecars, send one request,
 * then compare the whole tree, so that a file lost or left over by mistake shows up too. Where
 * records matter, a test database is opened before the request. Links and replaced `node:fs` calls
 * stand in for folders that lead elsewhere, locked files and a drive that goes away.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  unlinkSync,
  utimesSync,
} from "node:fs";
import { join, normalize } from "node:path";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { request } from "@kit/shell";
import { occupyLane } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { listFiles, readTree, systemError, type Tree, writeTree } from "@kit/tree";
import { connectionState } from "@main/services/connection-state";
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { registerTrashIpc } from "./ipc";

// With `spy` the real functions go on working, and a test can replace a single call of one.
vi.mock("node:fs", { spy: true });
// Drops a one-time replacement that a test did not use up, which would otherwise hit the next
// test's files.
afterEach(() => vi.resetAllMocks());

const DELETED = "_trash/delete-20261106";
const CODE = "L_YS_BK_000001.jpg";
const HOME = `L/YS/BK/${CODE}`;

let root: string;
beforeEach(() => {
  root = useLibraryRoot();
  registerTrashIpc();
});

/**
 * `version: 1` comes before the spread, so a case can override it, as the one with version 2 does.
 */
function entry(id: string, content: string, sidecar: object): Tree {
  return { [id]: content, [`${id}.meta.json`]: JSON.stringify({ version: 1, ...sidecar }) };
}

describe("listing", () => {
  it("pages through all buckets, the newest deletion first", async () => {
    const [a, b, c] = [`${DELETED}/a.jpg`, `${DELETED}/b.jpg`, "_trash/replace-task-legacy-1/c.jpg"];
    const [early, late] = ["2026-11-06T08:00:00.000Z", "2026-11-06T09:00:00.000Z"];
    writeTree(root, {
      ...entry(a, "1", { originalRelPath: HOME, trashedAt: late }),
      ...entry(b, "22", { trashedAt: early }),
      [c]: "333",
      [`${DELETED}/.DS_Store`]: "",
    });
    // By file time `a` is the oldest, yet it must come first: its sidecar's `trashedAt` of 09:00
    // beats the 08:00 of `b`. The file without a sidecar has no `trashedAt` and comes last.
    for (const id of [a, b, c]) utimesSync(join(root, id), 0, id === a ? 1 : 2);

    expect(await request("trash:list", {})).toMatchObject({
      entries: [
        {
          id: a,
          kind: "delete",
          bucket: "delete-20261106",
          date: "2026-11-06",
          filename: "a.jpg",
          sizeBytes: 1,
          mtime: "1970-01-01T00:00:01.000Z",
          trashedAt: late,
          originalRelPath: HOME,
        },
        { id: b, originalRelPath: null },
        { id: c, kind: "replace", date: "历史批次", trashedAt: null },
      ],
      hasMore: false,
    });
    // A negative offset gives the first page. The totals cover the whole kind and not the page:
    // two files of 1 + 2 = 3 bytes, of which one is shown, so there is more.
    expect(await request("trash:list", { kind: "delete", offset: -3, limit: 1 })).toMatchObject({
      entries: [{ id: a }],
      total: 2,
      totalBytes: 3,
      hasMore: true,
    });
    expect(await request("trash:list", { offset: 2 })).toMatchObject({
      entries: [{ id: c }],
      hasMore: false,
    });
  });

  it("names the folder whose drive is unplugged, instead of calling the trash empty", async () => {
    rmSync(root, { recursive: true });

    await expect(request("trash:list", {})).rejects.toThrow(`图库文件夹不存在: ${root}`);
  });

  it("answers while a task runs, when restoring and purging are refused", async () => {
    await occupyLane();

    expect(await request("trash:list", {})).toEqual({ entries: [], total: 0, totalBytes: 0, hasMore: false });
    // Even an empty list is refused, so the refusal does not depend on what was chosen.
    await expect(request("trash:restore", { ids: [] })).rejects.toMatchObject({ code: "E_TASK_RUNNING" });
    await expect(request("trash:purge", { all: true })).rejects.toMatchObject({ code: "E_TASK_RUNNING" });
  });

  it("answers while another computer has the library, when purging is refused", async () => {
    connectionState.libraryOpenOn = "店长";
    // The state is shared by the whole module, so it is put back even when an expectation below
    // fails.
    onTestFinished(() => void Object.assign(connectionState, { libraryOpenOn: null }));

    expect(await request("trash:list", {})).toMatchObject({ total: 0 });
    await expect(request("trash:purge", { all: true })).rejects.toThrow("「店长」");
  });
});

describe("restoring", () => {
  const fromHome = { originalRelPath: HOME };

  // Each row gives the title, the sidecar, the other files and the expected place. The `b.jpg`
  // files are there to make the former folder exist, without which a design goes aside. A usable
  // path is kept in full below the folder for set-aside files; of a path that is refused, only the
  // file name is left.
  it.each<[string, object, Tree, string]>([
    ["to its former place", fromHome, { "L/YS/BK/b.jpg": "" }, HOME],
    [
      "to a place written on Windows",
      { originalRelPath: `L\\YS\\BK\\${CODE}` },
      { "L/YS/BK/b.jpg": "" },
      HOME,
    ],
    ["aside when its place is taken", fromHome, { [HOME]: "current" }, `恢复待补录/${HOME}`],
    ["aside when its folder is gone", fromHome, {}, `恢复待补录/${HOME}`],
    ["into a numbered folder", fromHome, { [`恢复待补录/${HOME}`]: "earlier" }, `恢复待补录/1/${HOME}`],
    ["aside when its sidecar leads out", { originalRelPath: "../a/b.jpg" }, {}, `恢复待补录/${CODE}`],
    ["aside when its sidecar names the trash", { originalRelPath: "_trash/b.jpg" }, {}, `恢复待补录/${CODE}`],
    [
      "aside from a folder that the inventory skips",
      { originalRelPath: `L/YS/.NET/${CODE}` },
      { "L/YS/.NET/b.jpg": "" },
      `恢复待补录/${CODE}`,
    ],
    ["aside when its sidecar has another version", { ...fromHome, version: 2 }, {}, `恢复待补录/${CODE}`],
  ])("puts a design %s", async (_where, sidecar, others, target) => {
    writeTree(root, { ...entry(`${DELETED}/${CODE}`, "design", sidecar), ...others });

    // The answer has the separators of the platform, hence `normalize`, while the tree below is
    // compared with forward slashes.
    expect(await request("trash:restore", { ids: [`${DELETED}/${CODE}`] })).toEqual({
      restored: 1,
      failed: [],
      needsRescan: true,
      needsManualImport: [],
      restoredPaths: [normalize(target)],
    });
    // The sidecar must be gone as well, since the tree may hold nothing but the other files and
    // the design.
    expect(readTree(root)).toEqual({ ...others, [target]: "design" });
    expect(existsSync(join(root, DELETED))).toBe(false);
  });

  // The place is free on disk and its folder exists, so only the record can keep the picture out.
  // The second path differs in separators and in case, and must still count as the same place.
  it.each([HOME, `L\\YS\\bk\\${CODE}`])(
    "keeps an old picture from the place of the live record %s",
    async (file_path) => {
      openTestDb({ images: [{ name: "L_YS_BK_000001", file_path }] });
      writeTree(root, { ...entry(`${DELETED}/${CODE}`, "old version", fromHome), "L/YS/BK/b.jpg": "" });

      expect(await request("trash:restore", { ids: [`${DELETED}/${CODE}`] })).toMatchObject({
        restoredPaths: [join("恢复待补录", HOME)],
      });
    },
  );

  it("gives a design back to the record that a database from a backup still has", async () => {
    // Both the id 7 and the size of 6 bytes agree with the trashed file, which is what makes the
    // record its own. Were either different, the record would block the place.
    openTestDb({ images: [{ id: 7, name: "L_YS_BK_000001", file_path: HOME, size_bytes: "design".length }] });
    const sidecar = { ...fromHome, imageId: 7 };
    // A thumbnail under this code from the time of the replacement. It shows another picture, so
    // it must not outlast the restore.
    const ofReplacement = { "_thumbnails/A/T/L_YS_BK_000001.webp": "" };
    writeTree(root, {
      ...entry(`${DELETED}/${CODE}`, "design", sidecar),
      "L/YS/BK/b.jpg": "",
      ...ofReplacement,
    });

    expect(await request("trash:restore", { ids: [`${DELETED}/${CODE}`] })).toMatchObject({
      restoredPaths: [HOME],
    });
    expect(listFiles(root)).toEqual([HOME, "L/YS/BK/b.jpg"]);
  });

  it("goes on after a failure, and tells which names the inventory will not take", async () => {
    const ids = [`${DELETED}/gone.jpg`, `${DELETED}/${CODE}`, `${DELETED}/legacy.jpg`];
    const leadingOut = entry(ids[1]!, "design", fromHome);
    writeTree(root, { ...leadingOut, [ids[2]!]: "old" });
    // `L` leads out of the library, to a folder that does contain `YS/BK`. The target folder
    // therefore seems to exist, and the design must fail instead of being set aside.
    symlinkSync(writeTree(tempDir(), { "YS/BK/b.jpg": "" }), join(root, "L"));

    // The only file restored has a name that the inventory cannot take, so no rescan is needed and
    // the name is listed for import by hand.
    expect(await request("trash:restore", { ids })).toMatchObject({
      restored: 1,
      failed: [
        { id: ids[0], error: "路径非法、越界或文件不存在" },
        { id: ids[1], error: "恢复目标路径非法" },
      ],
      needsRescan: false,
      needsManualImport: [join("恢复待补录", "legacy.jpg")],
    });
    expect(readTree(root)).toEqual({ ...leadingOut, "恢复待补录/legacy.jpg": "old" });
  });
});

describe("purging", () => {
  it("deletes the chosen file with its sidecar and frees that image's slots, not those of an id's later owner", async () => {
    // The first two rows share the id 100 but not the code. Only the first has the code of the
    // purged file's former path; the second stands for a later design that got the same id.
    const orphans = [
      [100, "L_YS_BK_000001"],
      [100, "L_YS_BK_000007"],
      [101, "L_YS_BK_000002"],
    ].map(([image_id, code], index) => ({ image_id, code, store_id: index + 1, status: "orphan" }));
    const db = openTestDb({ placements: orphans });
    const kept = entry(`${DELETED}/b.jpg`, "b", { imageId: 101 });
    writeTree(root, { ...entry(`${DELETED}/a.jpg`, "a", { imageId: 100, originalRelPath: HOME }), ...kept });

    expect(await request("trash:purge", { ids: [`${DELETED}/a.jpg`] })).toEqual({ deleted: 1, failed: [] });
    // The code of a purged design stays used.
    expect(readTree(root)).toEqual({ ...kept, ".gravomi-library/used-codes.json": '{"L_YS_BK_":1}' });
    // Only the row that matches in both id and code is retired, and its image id becomes 0.
    expect(rowsOf(db, "placements")).toMatchObject([
      { image_id: 0, status: "retired" },
      { image_id: 100, status: "orphan" },
      { image_id: 101, status: "orphan" },
    ]);
  });

  // An empty selection must not be taken for a wish to empty the trash, which needs `all`.
  it.each([{}, { ids: [] }])("removes nothing for %j, which names nothing", async (selection) => {
    const trashed = entry(`${DELETED}/a.jpg`, "a", {});
    writeTree(root, trashed);

    expect(await request("trash:purge", selection)).toEqual({ deleted: 0, failed: [] });
    expect(readTree(root)).toEqual(trashed);
  });

  it("empties every bucket and nothing else", async () => {
    // None of these is a file directly inside a bucket: one is in a folder of another name, one
    // lies loose in the trash, and one is a level too deep.
    const foreign = { "_trash/misc/x.jpg": "", "_trash/y.jpg": "", "_trash/replace-1/nested/z.jpg": "" };
    writeTree(root, {
      ...entry(`${DELETED}/a.jpg`, "a", {}),
      [`${DELETED}/stray.jpg.meta.json`]: "{}",
      "_trash/replace-task-legacy-1/d.jpg": "d",
      ...foreign,
    });
    mkdirSync(join(root, "_trash/delete-20261105"));

    // Two pictures count as deleted. The sidecar without a picture is removed too, but not
    // counted.
    expect(await request("trash:purge", { all: true })).toEqual({ deleted: 2, failed: [] });
    expect(readTree(root)).toEqual(foreign);
    // Folders are checked by name because an empty one holds no file to compare. The emptied
    // buckets are gone, and `replace-1` stays for its nested file.
    expect(readdirSync(join(root, "_trash"))).toEqual(["misc", "replace-1", "y.jpg"]);
  });

  it("leaves a file that cannot be deleted its sidecar and its slots", async () => {
    const db = openTestDb({ placements: [{ image_id: 100, status: "orphan" }] });
    const locked = entry(`${DELETED}/a.jpg`, "a", { originalRelPath: HOME, imageId: 100 });
    writeTree(root, { ...locked, ...entry(`${DELETED}/b.jpg`, "b", {}) });
    // Only the first deletion fails, and it is that of `a.jpg`. The picture has to go before its
    // sidecar and its slots: in the other order, a locked file would stay behind without its
    // former place. The purge then goes on to `b.jpg`.
    vi.mocked(unlinkSync).mockImplementationOnce(() => {
      throw systemError("EBUSY");
    });

    expect(await request("trash:purge", { all: true })).toEqual({
      deleted: 1,
      failed: [{ id: `${DELETED}/a.jpg`, error: "文件正被其他程序占用，请关闭那个程序后重试" }],
    });
    expect(readTree(root)).toEqual(locked);
    expect(rowsOf(db, "placements")).toMatchObject([{ status: "orphan" }]);
  });
});

it("says that the drive has gone, instead of blaming the files", async () => {
  openTestDb({ images: [{ id: 1 }] });
  const ids = [`${DELETED}/a.jpg`, `${DELETED}/b.jpg`];
  for (const id of ids) writeTree(root, entry(id, id, { originalRelPath: HOME }));
  // The first move deletes the whole library instead, so the folder vanishes after the check at
  // the start has passed and while the second file is still to come.
  vi.mocked(renameSync).mockImplementationOnce(() => rmSync(root, { recursive: true }));

  const { failed } = await request("trash:restore", { ids });

  expect(failed).toMatchObject([{ id: ids[1], error: expect.stringContaining("图库文件夹不存在") }]);
});

describe("outside the trash", () => {
  it.each(["trash:restore", "trash:purge"] as const)(
    "%s refuses every id that leads there",
    async (channel) => {
      const outside = writeTree(tempDir(), { "x.jpg": "theirs" });
      // `_trashx` begins like the trash folder, so comparing the start of the path alone would let
      // it through.
      const files = { [HOME]: "archived", "_trashx/x.jpg": "", ...entry(`${DELETED}/a.jpg`, "a", {}) };
      writeTree(root, files);
      symlinkSync(join(outside, "x.jpg"), join(root, DELETED, "link.jpg"));
      // This link has the name of a bucket but leads to the archive inside the library, so staying
      // below the root is not enough.
      symlinkSync(join(root, "L/YS/BK"), join(root, "_trash/delete-20261107"));
      // Besides paths that lead out, directly or through a link, the list has the trash itself, a
      // whole bucket and a sidecar, none of which is a trashed picture.
      const ids = [
        ...[HOME, `_trash/../${HOME}`, join(outside, "x.jpg"), "_trashx/x.jpg", "_trash", DELETED],
        ...[`${DELETED}/link.jpg`, `_trash/delete-20261107/${CODE}`, `${DELETED}/a.jpg.meta.json`],
      ];

      const { failed } = await request(channel, { ids });

      expect(failed.map(({ id }) => id)).toEqual(ids);
      // A refusal must come before anything is touched, so both trees are compared in full.
      expect([readTree(root), readTree(outside)]).toEqual([files, { "x.jpg": "theirs" }]);
    },
  );

  // Either the trash itself or one bucket is the link. Both ways `x.jpg` would appear at the path
  // of an ordinary trashed file.
  it.each([
    ["_trash", ""],
    [DELETED, "delete-20261106"],
  ])("nothing is listed or purged through a link at %s", async (link, target) => {
    const outside = writeTree(tempDir(), { "delete-20261106/x.jpg": "theirs" });
    // Makes only the parent of the link, since creating a link fails where something already
    // exists.
    mkdirSync(join(root, link, ".."), { recursive: true });
    symlinkSync(join(outside, target), join(root, link));

    expect(await request("trash:list", {})).toMatchObject({ total: 0 });
    expect(await request("trash:purge", { all: true })).toEqual({ deleted: 0, failed: [] });
    expect(readTree(outside)).toEqual({ "delete-20261106/x.jpg": "theirs" });
  });
});
