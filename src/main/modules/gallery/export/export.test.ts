/*
 * Runs `exportImages` on a temporary library and test database, then compares both the answer and
 * the files in the output folder. The shared setup gives four images: a plain one, one without a
 * file extension, one whose file is gone and one whose path leads out of the library. Each test
 * then varies the scope, the output folder or the state of the disk.
 */
import { mkdirSync } from "node:fs";
import { basename, join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { fillDiskDuringNextCopy } from "@kit/full-disk";
import { tempDir } from "@kit/temp";
import { readTree, writeTree } from "@kit/tree";
import { connectionState } from "@main/services/connection-state";
import { dbService } from "@main/services/db";
import { settingsService } from "@main/services/settings";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import * as gallery from "../repository";

// With `spy` the module keeps its real behaviour, so files are truly copied, while a single call
// can still be made to fail.
vi.mock("node:fs/promises", { spy: true });

let outputDir: string;

beforeEach(() => {
  // None of these levels exists yet, so an export that passes has also created them.
  outputDir = join(tempDir(), "not", "there", "yet");
  writeTree(useLibraryRoot(), { "one.png": "one", two: "two" });
  const outside = writeTree(tempDir(), { "secret.png": "not ours" });
  openTestDb({
    groups: [{ id: 1 }, { id: 2, store_id: 2, category_id: 2 }],
    images: [
      { id: 1, file_path: "one.png" },
      { id: 2, file_path: "two" },
      { id: 3, file_path: "gone.png" },
      { id: 4, file_path: `../${basename(outside)}/secret.png` },
    ],
    placements: [
      { image_id: 1, group_id: 2, code: "B_T_000009" },
      { image_id: 2, store_id: 3, group_id: 3, code: "C_T_../../../X_000001" },
    ],
  });
});

// Both scopes hold the placement of image 1. That of image 2 lies in store 3, so it falls back to
// its own name.
it.each([{ storeId: 2, categoryId: 2, groupId: 2 }, { storeId: 2 }])(
  "names each copy by the item code that the image has in %j, or else by its own",
  async (scope) => {
    const result = await gallery.exportImages({
      outputDir,
      ids: [2, 99, 3, 1, 4],
      names: ["ignored"],
      scope,
    });

    // Id 99 has no record and vanishes from the answer, while 3 and 4 have one and are reported.
    // The paths follow the order of `ids`, so 2 comes before 1, and `names` counts for nothing
    // beside ids.
    expect(result).toEqual({
      exported: 2,
      notFound: ["A_T_000003", "A_T_000004"],
      failed: [],
      paths: [join(outputDir, "A_T_000002.jpg"), join(outputDir, "B_T_000009.png")],
    });
    expect(readTree(outputDir)).toEqual({ "A_T_000002.jpg": "two", "B_T_000009.png": "one" });
  },
);

it("exports by name, over an earlier copy, and while another computer has the library", async () => {
  connectionState.libraryOpenOn = "店长";
  // The connection state is shared by the whole module and would carry over into the next test.
  onTestFinished(() => void Object.assign(connectionState, { libraryOpenOn: null }));
  writeTree(outputDir, { "A_T_000001.png": "earlier" });

  const result = await gallery.exportImages({
    outputDir,
    ids: [],
    names: ["A_T_000001", "nobody", "A_T_000001"],
  });

  // The repeated name counts twice but is copied once: its second turn takes the path remembered
  // from the first.
  expect(result).toMatchObject({ exported: 2, notFound: ["nobody"] });
  expect(readTree(outputDir)).toEqual({ "A_T_000001.png": "one" });
});

it("replaces no design of the library, and none of the same export", async () => {
  const root = settingsService.getAll().libraryRoot;
  const stray = { "A_T_000001.png": "a design without a record", "A_T_000002.jpg": "two" };
  writeTree(root, stray);
  dbService.connection.exec("UPDATE images SET file_path = 'A_T_000002.jpg' WHERE id = 2");
  await gallery.exportImages({ outputDir: root, ids: [1, 2] });
  // Image 1 finds its name taken by the stray file and moves to `_2`. Image 2 already lies under
  // its export name, so it gets no second copy.
  expect(readTree(root)).toEqual({ ...stray, "A_T_000001_2.png": "one", "one.png": "one", two: "two" });

  dbService.connection.exec("UPDATE placements SET code = 'B_T_000009', store_id = 2, group_id = 2");
  writeTree(root, { "two.png": "two" });
  // Both designs need the same extension to collide: as `.jpg` and `.png` they would fit side by
  // side under one code.
  dbService.connection.exec("UPDATE images SET file_path = 'two.png' WHERE id = 2");
  await gallery.exportImages({ outputDir, ids: [1, 2], scope: { storeId: 2 } });
  expect(readTree(outputDir)).toEqual({ "B_T_000009.png": "one", "B_T_000009_2.png": "two" });
});

it("keeps an old item code with separators inside the folder", async () => {
  await gallery.exportImages({ outputDir, ids: [2], scope: { storeId: 3, categoryId: 3, groupId: 3 } });

  expect(readTree(outputDir)).toEqual({ "C_T_.._.._.._X_000001.jpg": "two" });
});

// Each case gives its title, the preparation, the files that must survive and a part of the
// expected message.
it.each<[string, () => unknown, object, string]>([
  [
    "the disk fills",
    () => {
      writeTree(outputDir, { "A_T_000001.png": "earlier" });
      // Image 1 is first in the list, so its copy is the one that fails.
      fillDiskDuringNextCopy();
    },
    { "A_T_000001.png": "earlier" },
    "磁盘空间不足",
  ],
  [
    "its name cannot be taken",
    () => mkdirSync(join(outputDir, "A_T_000001.png"), { recursive: true }),
    {},
    "A_T_000001.png",
  ],
])("leaves no half copy and goes on when %s", async (_, arrange, kept, reason) => {
  arrange();

  expect(await gallery.exportImages({ outputDir, ids: [1, 2] })).toMatchObject({
    exported: 1,
    notFound: [],
    failed: [{ file: "A_T_000001", error: expect.stringContaining(reason) }],
  });
  expect(readTree(outputDir)).toEqual({ ...kept, "A_T_000002.jpg": "two" });
});

it("fails before the first copy without a usable folder or a library", async () => {
  const belowAFile = join(writeTree(tempDir(), { file: "" }), "file", "out");

  await expect(gallery.exportImages({ outputDir: " ", ids: [1] })).rejects.toThrow("未选择输出目录");
  await expect(gallery.exportImages({ outputDir: belowAFile, ids: [1] })).rejects.toThrow();
  // This comes last because the library root is checked before the output folder, so the calls
  // above would otherwise fail for this reason.
  settingsService.update({ libraryRoot: "" });
  await expect(gallery.exportImages({ outputDir, ids: [1] })).rejects.toThrow("未配置图库文件夹");
});
