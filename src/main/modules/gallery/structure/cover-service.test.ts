/*
 * Tests copying, deleting and migrating covers with real files: `root` is the library, `outside` a
 * folder beyond it that holds the user's pictures. Most tests compare the whole file listing of
 * the library, so a leftover or a wrongly deleted file shows up. The migration tests also open a
 * database whose stores and categories carry old and new kinds of paths.
 */
import { existsSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { fillDiskDuringNextCopy } from "@kit/full-disk";
import { makeImage } from "@kit/images";
import { useRemoteLibrary } from "@kit/remote";
import { tempDir } from "@kit/temp";
import { listFiles, readTree, writeTree } from "@kit/tree";
import { sharp } from "@main/lib/sharp";
import { beforeEach, describe, expect, it, vi } from "vitest";
import * as gallery from "../repository";
import type { CoverKind } from "./cover-repo";
import { coverService } from "./cover-service";

// With `spy`, the module's real functions keep working, but single calls can be made to fail,
// which native module exports do not allow by themselves.
vi.mock("node:fs/promises", { spy: true });

/** Of the content "abc". */
const HASH = "ba7816bf8f01cfea";

let root: string;
let outside: string;
let picture: string;

beforeEach(() => {
  root = useLibraryRoot();
  // The capital extension shows that stored names get it in lower case. "abc" is no picture at
  // all, so a PNG has to be copied byte for byte without being decoded.
  outside = writeTree(tempDir(), { "logo.PNG": "abc", "logo.gif": "abc" });
  picture = join(outside, "logo.PNG");
});

it("copies a cover under a name made of its owner and its content", async () => {
  const stored = `_covers/categories/category-7-${HASH}.png`;

  expect(await coverService.copy(picture, "category", 7)).toBe(stored);

  // The second copy aims at the same name as the first. Its failure must neither damage the cover
  // already there nor leave a partial file beside it.
  fillDiskDuringNextCopy();
  await expect(coverService.copy(picture, "category", 7)).rejects.toThrow("ENOSPC");
  expect(readTree(root)).toEqual({ [stored]: "abc" });
});

it("stores a TIFF in a form that the window draws", async () => {
  const stored = await coverService.copy(await makeImage(join(outside, "logo.tiff")), "store", 3);

  expect(stored).toMatch(/^_covers\/stores\/store-3-[0-9a-f]{16}\.png$/);
  // The extension alone proves nothing: a TIFF merely renamed would pass the line above.
  expect((await sharp(join(root, stored)).metadata()).format).toBe("png");
});

// "constructor" is a property that every ordinary object inherits, so a careless lookup among the
// kinds would find it. The ids would otherwise become part of a file name, where "1/../../../x"
// climbs out of the folder.
it.each([
  ["logo.gif", "store", 1, "封面格式不支持：gif；支持：png, jpg, jpeg, webp, tiff, tif, avif"],
  ["logo.PNG", "../../x", 1, "封面类型不合法"],
  ["logo.PNG", "constructor", 1, "封面类型不合法"],
  ["logo.PNG", "store", "1/../../../x", "编号不合法"],
  ["logo.PNG", "store", 1.5, "编号不合法"],
])("refuses %s for %s %s", async (file, kind, id, message) => {
  await expect(coverService.copy(join(outside, file), kind as CoverKind, id as number)).rejects.toThrow(
    message,
  );
  expect(listFiles(root)).toEqual([]);
});

it("deletes covers and nothing else", async () => {
  writeTree(root, { "_covers/stores/a.png": "", "A/design.png": "" });
  // Lies inside `_covers` but leads out of the library, so a check of the path's text alone would
  // let `logo.PNG` be deleted. The type "junction" matters on Windows only, where it needs no
  // special rights.
  symlinkSync(outside, join(root, "_covers/link"), "junction");
  const others = [null, "", picture, "A/design.png", "_covers/../A/design.png", "_covers/link/logo.PNG"];

  for (const path of [...others, "_covers/stores", "_covers/stores/a.png"]) {
    await coverService.safeDelete(path);
  }

  expect([listFiles(root), existsSync(picture)]).toEqual([["A/design.png"], true]);
});

describe("covers of older versions", () => {
  beforeEach(() => {
    // One case each: store 1 and category 5 share a picture that exists, store 2 names a file that
    // is gone, and store 3 already has a path within the library.
    openTestDb({
      stores: [
        { id: 1, logo_path: picture },
        { id: 2, logo_path: "D:\\gone\\logo.png" },
        { id: 3, logo_path: "_covers/stores/kept.png" },
      ],
      categories: [{ id: 5, sample_path: picture }],
    });
  });

  it("are copied in at each start until none fails", async () => {
    // Of the two covers that can be copied, one fails in the first run and is made up for in the
    // second. The missing file is reported both times but does not keep the migration open: the
    // third run is skipped.
    fillDiskDuringNextCopy();

    expect(await coverService.migrateLegacyAbsPaths()).toEqual({
      migrated: 1,
      missing: 1,
      failed: 1,
      skipped: false,
    });
    expect(await coverService.migrateLegacyAbsPaths()).toEqual({
      migrated: 1,
      missing: 1,
      failed: 0,
      skipped: false,
    });
    expect(await coverService.migrateLegacyAbsPaths()).toMatchObject({ missing: 0, skipped: true });

    // A cover whose file is gone keeps its old path instead of being cleared.
    expect((await gallery.listStores()).map(({ logoPath }) => logoPath)).toEqual([
      `_covers/stores/store-1-${HASH}.png`,
      "D:\\gone\\logo.png",
      "_covers/stores/kept.png",
    ]);
    expect(gallery.getCategory(5)?.samplePath).toBe(`_covers/categories/category-5-${HASH}.png`);
    expect(existsSync(picture)).toBe(true);
  });

  it("are not taken from a host's copy, whose paths could name any picture of this machine", async () => {
    useRemoteLibrary();

    expect(await coverService.migrateLegacyAbsPaths()).toMatchObject({ migrated: 0, skipped: true });
  });

  it("wait while the library's drive is unplugged", async () => {
    rmSync(root, { recursive: true });
    expect(await coverService.migrateLegacyAbsPaths()).toMatchObject({ skipped: true });
    await expect(coverService.copy(picture, "store", 1)).rejects.toThrow("图库文件夹不存在");

    // Brings the library folder back. The skipped run must not have counted as done, or the two
    // covers would never be copied.
    writeTree(root, { "A/design.png": "" });
    expect(await coverService.migrateLegacyAbsPaths()).toMatchObject({ migrated: 2 });
  });
});
