/*
 * Checks that work on the library is refused when its root is an empty folder while the database
 * still holds an image. Before each test one design is archived and everything below the root is
 * deleted, so the record outlives its file. Five kinds of work must then fail with the same
 * message and change nothing. The other tests cover a root that holds previews alone, and one that
 * the user chooses again, after which the inventory runs.
 */
import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { archiveDesign } from "@kit/archive";
import { rowsOf, useLibraryRoot } from "@kit/db";
import { makeImages } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { request } from "@kit/shell";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { writeTree } from "@kit/tree";
import { registerCommonIpc } from "@main/modules/common";
import { RebuildVectorsTask } from "@main/modules/embedding";
import { galleryRepository } from "@main/modules/gallery";
import { ImportTask } from "@main/modules/import";
import { SyncTask, syncService } from "@main/modules/inventory";
import { dbService } from "@main/services/db";
import { beforeEach, expect, it } from "vitest";

let root: string;

/** The drive goes, and its mount point stays. */
beforeEach(async () => {
  root = useLibraryRoot();
  await archiveDesign({ id: 1, vector_status: "ok" });
  for (const name of readdirSync(root)) rmSync(join(root, name), { recursive: true });
});

/**
 * The picture comes from a folder of its own, so the import has something to take in and fails
 * over the library's root, not over an empty source.
 */
async function importOne() {
  const folder = tempDir();
  await makeImages(folder, 1, { seed: 9 });
  return runTask(new ImportTask({ folder, storeId: 1, categoryId: 1, groupId: 1 }));
}

it.each([
  ["a deletion", () => galleryRepository.deleteImages([1])],
  ["the inventory", () => runTask(new SyncTask())],
  [
    "removing missing images",
    () => syncService.applyResolutions({ removeMissing: [1], updateMoved: [], registerUnregistered: [] }),
  ],
  ["a rebuild", () => useTinyModel().then(() => runTask(new RebuildVectorsTask()))],
  ["an import", importOne],
])("refuses %s on an empty mount point", async (_, work) => {
  await expect(work()).rejects.toThrow("磁盘可能没有连接");

  // The refusal has to come before the first write: the record still exists with its vector, and
  // not even a working folder was made in the root.
  expect(rowsOf(dbService, "images")).toMatchObject([{ id: 1, vector_status: "ok" }]);
  expect(readdirSync(root)).toEqual([]);
});

it("is not taken in by previews that were written into the mount point", async () => {
  // The preview inside `_thumbnails` matters: an empty thumbnails folder counts as the mark of a
  // chosen root, and the inventory would go ahead.
  writeTree(root, { "_proxy/a.jpg": "", "_thumbnails/A/T/A_T_000001.webp": "", ".DS_Store": "" });

  await expect(runTask(new SyncTask())).rejects.toThrow("磁盘可能没有连接");
});

it("takes the empty folder once the user has chosen it again", async () => {
  registerCommonIpc();
  expect(await request("library:status")).toMatchObject({ exists: false });

  // The path is the one already in use, so the act of choosing has to count, not a change of
  // value.
  await request("settings:set", { libraryRoot: root });

  expect(await request("library:status")).toMatchObject({ exists: true });
  expect(await runTask(new SyncTask())).toMatchObject({ missing: [{ imageId: 1 }] });
});
