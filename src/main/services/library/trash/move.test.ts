/*
 * Checks moving designs into the trash and back in real temporary folders: the resulting bucket
 * and sidecar, taken names, refused paths, and what stays behind when the disk fails. The fs
 * module is mocked in spy mode, so its functions do their real work until a test swaps one for an
 * error, and the reset after each test undoes that. Comparing whole trees makes a leftover file
 * fail a test too.
 */
import { lstatSync, readdirSync, renameSync, symlinkSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { tempDir } from "@kit/temp";
import { readTree, systemError, writeTree } from "@kit/tree";
import { afterEach, expect, it, vi } from "vitest";
import { moveLibraryFileToTrash, takeOutOfTrash, trashBucketName } from "../path-safety";

vi.mock("node:fs", { spy: true });
afterEach(() => vi.resetAllMocks());

const BUCKET = "delete-20261106";
const DESIGN = "店A/品类/图.jpg";
const META = { kind: "delete", originalRelPath: DESIGN, imageId: 7 } as const;

const failWith = (code: string) => () => {
  throw systemError(code);
};

it("names a bucket by the local day", () => {
  // Half past midnight on 6 January, local time. East of Greenwich the UTC day is still the 5th,
  // so a name taken from UTC would fail there.
  expect(trashBucketName("replace", new Date(2026, 0, 6, 0, 30))).toBe("replace-20260106");
});

it("moves a design into its bucket with a sidecar, and back without a trace", () => {
  const root = writeTree(tempDir(), { [DESIGN]: "design" });
  const [abs, trashPath] = [join(root, DESIGN), join(root, "_trash", BUCKET, "图.jpg")];

  expect(moveLibraryFileToTrash(root, DESIGN, BUCKET, META)).toEqual({ trashed: true, abs, trashPath });
  expect(readTree(root)).toEqual({
    [`_trash/${BUCKET}/图.jpg`]: "design",
    [`_trash/${BUCKET}/图.jpg.meta.json`]: expect.stringMatching(
      /^\{"version":1,"kind":"delete","originalRelPath":"店A\/品类\/图.jpg","imageId":7,"trashedAt":"[\d-]+T[\d:.]+Z"\}$/,
    ),
  });

  takeOutOfTrash(trashPath, abs);
  expect(readTree(root)).toEqual({ [DESIGN]: "design" });
  // The tree above does not show the empty _trash folder, so the removal of the bucket needs its
  // own check.
  expect(readdirSync(join(root, "_trash"))).toEqual([]);
});

it.each(["图.jpg", "图.jpg.meta.json"])("takes another name when the bucket holds %s", (taken) => {
  const root = writeTree(tempDir(), { [DESIGN]: "newer", [`_trash/${BUCKET}/${taken}`]: "older" });

  const result = moveLibraryFileToTrash(root, DESIGN, BUCKET);

  const name = result.trashed ? basename(result.trashPath) : "";
  // The suffix is the time in milliseconds and the attempt, which counts from 1.
  expect(name).toMatch(/^图-\d+-1\.jpg$/);
  expect(readTree(join(root, "_trash", BUCKET))).toEqual({ [taken]: "older", [name]: "newer" });
});

it("touches nothing outside the library, and no folder", () => {
  const parent = writeTree(tempDir(), { "outside.jpg": "theirs", [`library/${DESIGN}`]: "design" });
  const root = join(parent, "library");
  symlinkSync(join(parent, "outside.jpg"), join(root, "link.jpg"));
  symlinkSync(parent, join(root, "up"));

  // The first four lead outside: upwards, by absolute path, by a linked file and through a linked
  // folder. The last is a real folder of the library, refused because it is a directory.
  for (const path of ["../outside.jpg", join(parent, "outside.jpg"), "link.jpg", "up/outside.jpg", "店A"]) {
    expect(moveLibraryFileToTrash(root, path, BUCKET)).toEqual({ trashed: false, reason: "unsafe" });
  }
  expect(readTree(parent)).toEqual({ "outside.jpg": "theirs", [`library/${DESIGN}`]: "design" });
});

it.each(["..", "../x"])("stays inside the trash with the bucket name %s", (bucket) => {
  const root = writeTree(tempDir(), { [DESIGN]: "design" });

  // Neither name passes as a plain folder name, ".." by an explicit exception to the permitted
  // characters, so misc takes the file.
  moveLibraryFileToTrash(root, DESIGN, bucket);

  expect(readTree(root)).toEqual({ "_trash/misc/图.jpg": "design" });
});

it("calls a file missing only when that is certain", () => {
  const root = tempDir();
  symlinkSync(join(root, "unplugged"), join(root, "link-to-drive"));
  const moveFrom = (folder: string) => moveLibraryFileToTrash(join(root, folder), DESIGN, BUCKET);

  expect(moveFrom("")).toMatchObject({ reason: "missing" });
  expect(moveFrom("unplugged")).toMatchObject({
    reason: "failed",
    error: expect.stringContaining("图库文件夹不存在"),
  });
  expect(moveFrom("link-to-drive")).toMatchObject({ reason: "failed" });
  // Stays in force until the reset, so this case comes last. A read error does not tell whether
  // the file exists and must not pass for "missing".
  vi.mocked(lstatSync).mockImplementation(failWith("EIO"));
  expect(moveFrom("")).toMatchObject({ reason: "failed", error: expect.stringContaining("磁盘读写出错") });
});

it("has the sidecar in place before the file moves, and takes it back when the move fails", () => {
  const root = writeTree(tempDir(), { [DESIGN]: "design" });
  let atTheMove: string[] = [];
  vi.mocked(renameSync).mockImplementationOnce(() => {
    // Looked up inside the mock, since the sidecar is gone again by the time the call returns.
    atTheMove = readdirSync(join(root, "_trash", BUCKET));
    throw systemError("EIO");
  });

  expect(moveLibraryFileToTrash(root, DESIGN, BUCKET, META)).toMatchObject({
    trashed: false,
    reason: "failed",
  });
  expect(atTheMove).toEqual(["图.jpg.meta.json"]);
  expect(readTree(root)).toEqual({ [DESIGN]: "design" });
});

it("still moves the file when the disk has no room for its sidecar", () => {
  const root = writeTree(tempDir(), { [DESIGN]: "design" });
  // The write that fails is the sidecar's. writeTrashMeta swallows the error, so the move goes on
  // and the tree ends up without a sidecar.
  vi.mocked(writeFileSync).mockImplementationOnce(failWith("ENOSPC"));

  expect(moveLibraryFileToTrash(root, DESIGN, BUCKET, META).trashed).toBe(true);
  expect(readTree(root)).toEqual({ [`_trash/${BUCKET}/图.jpg`]: "design" });
});
