// The seller has given two designs each other's file name.

import { renameSync, truncateSync } from "node:fs";
import { basename, join } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { makeImage } from "@kit/images";
import { tempDir } from "@kit/temp";
import { listFiles, readTree } from "@kit/tree";
import { dbService } from "@main/services/db";
import { hashService } from "@main/services/hash";
import { ingestRepository } from "@main/services/ingest";
import { beforeEach, expect, it } from "vitest";
import * as gallery from "./repository";

let root: string;
let paths: string[];

// Leaves the database as it was, so record 1 now leads to design 2's picture and record 2 to
// design 1's.
beforeEach(async () => {
  openTestDb();
  root = useLibraryRoot();
  paths = [await archiveDesign({ id: 1 }), await archiveDesign({ id: 2 })];
  const [first, second] = paths.map((path) => join(root, path)) as [string, string];
  // The detour over a third name is needed: renaming the second file straight to the first name
  // would overwrite the first picture.
  renameSync(first, `${first}~`);
  renameSync(second, first);
  renameSync(`${first}~`, second);
});

it("works on no other design's picture before the inventory", async () => {
  // Taken ahead of the three attempts, so that the last line can show that neither files nor
  // records changed and that the output folder stayed empty.
  const before = [readTree(root), rowsOf(dbService, "images")];
  const outputDir = tempDir();

  await expect(gallery.deleteImages([1])).rejects.toThrow("请先做一次「同步盘点」");
  const newPicture = await makeImage(join(tempDir(), "new.png"), { seed: 50 });
  await expect(gallery.replaceImage(1, newPicture)).rejects.toThrow("请先做一次「同步盘点」");
  // Unlike deletion and replacement, an export does not reject: it resolves and reports the
  // refusal under `failed`.
  expect(await gallery.exportImages({ outputDir, ids: [1] })).toMatchObject({
    exported: 0,
    failed: [{ error: expect.stringContaining("请先做一次「同步盘点」") }],
  });
  expect([readTree(root), rowsOf(dbService, "images"), readTree(outputDir)]).toEqual([...before, {}]);
});

it("deletes no other design's picture when both files have the same size, as uncompressed ones do", async () => {
  for (const [index, path] of paths.entries()) {
    truncateSync(join(root, path), 5000);
    // Each record gets the hash of its own picture, which lies under the other's name: index 0 is
    // design 1's path with design 2's picture, so its hash goes to id 2 - 0 = 2. With both sizes
    // at 5000, only the content can tell the files apart.
    dbService.connection
      .prepare("UPDATE images SET size_bytes = 5000, file_hash = ? WHERE id = ?")
      .run(await hashService.sha256(join(root, path)), 2 - index);
  }

  await expect(gallery.deleteImages([1])).rejects.toThrow("请先做一次「同步盘点」");
});

it("replaces a design that the inventory has found under another's name", async () => {
  // Points record 1 at the place where its picture lies since the swap, which is design 2's old
  // path.
  ingestRepository.followFile(1, paths[1]!);
  const newPicture = await makeImage(join(tempDir(), "new.png"), { seed: 50 });

  expect(await gallery.replaceImage(1, newPicture)).toMatchObject({ name: "A_T_000001", width: 96 });
  expect(gallery.getImageDetail(2).fileHash).not.toBe(gallery.getImageDetail(1).fileHash);
});

it("keeps a design's own item code in the trash", async () => {
  ingestRepository.followFile(1, paths[1]!);

  await gallery.deleteImages([1]);

  // Relies on the picture being listed ahead of its sidecar. The picture lay under design 2's file
  // name, yet goes into the trash under design 1's.
  const [filename, sidecar] = listFiles(root, "_trash").map((path) => basename(path));
  expect([filename, sidecar]).toEqual(["A_T_000001.png", "A_T_000001.png.meta.json"]);
  // `readTree` gives the sidecar as text, so stringifying the tree escapes its quotes once more;
  // hence the backslashes in the expected piece. The recorded path is the design's own,
  // `paths[0]`, not the one it was deleted from.
  expect(JSON.stringify(readTree(root))).toContain(`\\"originalRelPath\\":\\"${paths[0]}`);
});
