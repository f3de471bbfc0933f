/*
 * Runs a library whose database holds backslash paths through detail, listing, export,
 * replacement, deletion, trash restore, inventory and the completeness count. Before each test two
 * designs are archived and only then are their stored paths rewritten, so records and files differ
 * in nothing but the separator. The tests expect forward-slash paths from `fileOf` and read the
 * raw column through `storedPaths` to see which records have been rewritten.
 */
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { makeImage } from "@kit/images";
import { request } from "@kit/shell";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import { SyncTask, syncService } from "@main/modules/inventory";
import { registerTrashIpc } from "@main/modules/trash";
import { dbService } from "@main/services/db";
import { countDesignsAt, trashBucketName } from "@main/services/library";
import { beforeEach, expect, it } from "vitest";
import * as gallery from "./repository";

let root: string;

/** Two designs whose records an older version wrote on Windows. */
beforeEach(async () => {
  root = useLibraryRoot();
  for (const id of [1, 2]) await archiveDesign({ id });
  // Has to follow the archiving, since it rewrites rows that must already exist. SQLite has no
  // backslash escapes, so the SQL literal is one plain backslash.
  openTestDb().connection.exec("UPDATE images SET file_path = replace(file_path, '/', '\\')");
});

const fileOf = (id: number) => `A/T/组1/A_T_00000${id}.png`;
const storedPaths = () => rowsOf(dbService, "images").map(({ file_path }) => file_path);

it("finds, exports and replaces the designs of a library that comes from Windows", async () => {
  expect(gallery.getImageDetail(1).absolutePath).toBe(join(root, fileOf(1)));
  expect(await gallery.listAbsolutePaths([2])).toEqual([{ id: 2, path: join(root, fileOf(2)) }]);
  expect(await gallery.exportImages({ ids: [1, 2], outputDir: tempDir() })).toMatchObject({ exported: 2 });

  await gallery.replaceImage(1, await makeImage(join(tempDir(), "new.png"), { seed: 9 }));

  const inTrash = `_trash/${trashBucketName("replace")}/A_T_000001.png`;
  expect(listFiles(root)).toEqual(expect.arrayContaining([fileOf(1), fileOf(2), inTrash]));
  // Only the replaced design gets a new path with forward slashes. Design 2 was merely read and
  // exported, so its record keeps the backslashes.
  expect(storedPaths()).toEqual([fileOf(1), fileOf(2).replaceAll("/", "\\")]);
});

it("deletes and restores them, and takes stock of them", async () => {
  registerTrashIpc();
  await gallery.deleteImages([1]);
  expect(existsSync(join(root, fileOf(1)))).toBe(false);

  const id = `_trash/${trashBucketName("delete")}/A_T_000001.png`;
  expect(await request("trash:restore", { ids: [id] })).toMatchObject({ restoredPaths: [fileOf(1)] });

  // The restore brings back the file without a record, hence "unregistered". Design 2 must not
  // show up as missing, although its stored path differs from the scanned one in its separators.
  expect(await runTask(new SyncTask())).toMatchObject({
    missing: [],
    unregistered: [{ relPath: fileOf(1) }],
  });
  await syncService.applyResolutions({
    removeMissing: [],
    updateMoved: [],
    registerUnregistered: [fileOf(1)],
  });
  // Design 2 has forward slashes by now too, though none of the three lists above named it.
  expect(storedPaths()).toEqual([fileOf(2), fileOf(1)]);
});

it("tells a complete copy of the library from another folder", async () => {
  expect(await countDesignsAt(root)).toEqual({ archived: 2, found: 2 });
  // `archived` stays at 2 whatever folder is examined; only `found` depends on the files there.
  rmSync(join(root, fileOf(1)));
  expect(await countDesignsAt(root)).toEqual({ archived: 2, found: 1 });
  expect(await countDesignsAt(tempDir())).toEqual({ archived: 2, found: 0 });
});
