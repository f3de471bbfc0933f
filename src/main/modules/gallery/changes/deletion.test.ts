import fs, { existsSync, mkdirSync, readdirSync, renameSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { basename, join } from "node:path";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { failWrites } from "@kit/failing-db";
import { lockFile } from "@kit/locked-file";
import { tempDir } from "@kit/temp";
import { listFiles, readTree, writeTree } from "@kit/tree";
import { randomVector } from "@kit/vectors";
import { dbService } from "@main/services/db";
import { trashBucketName } from "@main/services/library";
import { vectorStore } from "@main/services/vector";
import { expect, it, vi } from "vitest";
import * as gallery from "../repository";

const fileOf = (id: number) => `A/T/组1/A_T_${`${id}`.padStart(6, "0")}.png`;
const trashed = (id: number) => `_trash/${trashBucketName("delete")}/${basename(fileOf(id))}`;
const imageIds = () => rowsOf(dbService, "images").map(({ id }) => id);

function makeLibrary(count: number): { root: string; ids: number[] } {
  const ids = Array.from({ length: count }, (_, index) => index + 1);
  const root = writeTree(useLibraryRoot(), Object.fromEntries(ids.map((id) => [fileOf(id), `design ${id}`])));
  openTestDb({
    images: ids.map((id) => ({ id })),
    placements: ids.map((image_id) => ({ image_id })),
    vec_embeddings: [{ rowid: 1, embedding: randomVector(1) }],
  });
  return { root, ids };
}

it("moves the file to the trash, drops record, vector and previews, and keeps the item codes taken", async () => {
  const { root } = makeLibrary(2);
  openTestDb({ placements: [{ image_id: 1, store_id: 2 }] });
  writeTree(root, {
    "_thumbnails/A/T/A_T_000001.webp": "thumbnail",
    [`_proxy/${gallery.getImageDetail(1).fileHash.slice(0, 16)}.png`]: "proxy",
  });

  expect(await gallery.deleteImages([1, 1, 99])).toEqual({ deleted: 1, withoutFile: 0, skipped: [] });

  expect(readTree(root)).toEqual({
    [fileOf(2)]: "design 2",
    [trashed(1)]: "design 1",
    [`${trashed(1)}.meta.json`]: expect.stringMatching(/"kind":"delete".*"imageId":1,/),
  });
  expect(imageIds()).toEqual([2]);
  expect(vectorStore.count()).toBe(0);
  expect(rowsOf(dbService, "placements").map(({ status }) => status)).toEqual(["orphan", "active", "orphan"]);
});

it("drops only the record when its file is gone or lies outside the library", async () => {
  const root = useLibraryRoot();
  const outside = writeTree(tempDir(), { "a.png": "not ours" });
  openTestDb({
    images: [
      { id: 1 },
      { id: 2, file_path: join(outside, "a.png") },
      { id: 3, file_path: `../${basename(outside)}/a.png` },
    ],
  });

  expect(await gallery.deleteImages([1, 2, 3])).toEqual({ deleted: 3, withoutFile: 3, skipped: [] });
  expect([listFiles(root), listFiles(outside)]).toEqual([[], ["a.png"]]);
});

it("leaves a locked image whole and deletes the others", async () => {
  const { root } = makeLibrary(2);
  lockFile(join(root, fileOf(1)));

  expect(await gallery.deleteImages([1, 2])).toEqual({ deleted: 1, withoutFile: 0, skipped: [1] });

  expect(listFiles(root)).toEqual([fileOf(1), trashed(2), `${trashed(2)}.meta.json`]);
  expect([imageIds(), vectorStore.count()]).toEqual([[1], 1]);
});

it("skips everything when the trash cannot be made", async () => {
  const { root } = makeLibrary(1);
  writeFileSync(join(root, "_trash"), "in the way");

  expect(await gallery.deleteImages([1])).toEqual({ deleted: 0, withoutFile: 0, skipped: [1] });
  expect([imageIds(), listFiles(root)]).toEqual([[1], [fileOf(1), "_trash"]]);
});

it("puts the files back when the database fails", async () => {
  const { root } = makeLibrary(2);
  const before = readTree(writeTree(root, { "_thumbnails/A/T/A_T_000001.webp": "thumbnail" }));
  failWrites("DELETE ON images WHEN old.id = 2");

  await expect(gallery.deleteImages([1, 2])).rejects.toThrow("删除图库记录失败：database or disk is full");

  expect(readTree(root)).toEqual(before);
  expect([imageIds(), vectorStore.count()]).toEqual([[1, 2], 1]);
  expect(rowsOf(dbService, "placements")).toMatchObject([{ status: "active" }, { status: "active" }]);
});

it("tells how far a long deletion got, and which files it could not put back", async () => {
  const { root, ids } = makeLibrary(53);
  failWrites("DELETE ON images WHEN old.id = 53");
  lockFile(join(root, trashed(52)));

  await expect(gallery.deleteImages(ids)).rejects.toThrow(
    "此前已删除 50 张；1 张原图未能自动还原，已保留在回收站",
  );

  expect(imageIds()).toEqual([51, 52, 53]);
  expect(listFiles(root, "A")).toEqual([fileOf(51), fileOf(53)]);
  expect(listFiles(root)).toEqual(expect.arrayContaining([trashed(52), `${trashed(52)}.meta.json`]));
});

it("refuses while the library's drive is unplugged", async () => {
  const { root } = makeLibrary(1);
  renameSync(root, join(tempDir(), "unplugged"));

  await expect(gallery.deleteImages([1])).rejects.toThrow(`图库文件夹不存在: ${root}`);

  expect([imageIds(), existsSync(root)]).toEqual([[1], false]);
});

it.each(["stays behind", "goes too"])(
  "keeps the records whose files it could not move when the drive goes midway and its mount point %s",
  async (mountPoint) => {
    const { root, ids } = makeLibrary(30);
    const spy = vi.spyOn(fs, "renameSync").mockImplementationOnce((from, to) => {
      spy.mockRestore();
      syncBuiltinESMExports();
      renameSync(from, to);
      renameSync(root, join(tempDir(), "unplugged"));
      if (mountPoint === "stays behind") mkdirSync(root);
    });
    syncBuiltinESMExports();

    expect(await gallery.deleteImages(ids)).toEqual({ deleted: 1, withoutFile: 0, skipped: ids.slice(1) });

    expect(imageIds()).toEqual(ids.slice(1));
    expect(existsSync(root) ? readdirSync(root) : []).toEqual([]);
  },
);
