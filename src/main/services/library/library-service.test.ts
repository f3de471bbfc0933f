/*
 * Runs the library service on a folder on disk and a test database: how it reports an absent root,
 * which group names become folders, and which paths count as inside. The service reads its root
 * from the settings at every call, so a test calls `useLibraryRoot` before it asks for paths.
 */
import { rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { tempDir } from "@kit/temp";
import { writeTree } from "@kit/tree";
import { expect, it } from "vitest";
import { libraryService } from "./index";

it("tells a root that was never chosen from one whose drive is gone", async () => {
  openTestDb();
  await expect(libraryService.existingRoot()).rejects.toThrow(
    expect.objectContaining({ code: "E_FS_NO_LIBRARY_ROOT" }),
  );

  const root = useLibraryRoot();
  expect(await libraryService.existingRoot()).toBe(root);

  // `root` just reads the setting and goes on answering; `existingRoot` also looks at the disk.
  rmSync(root, { recursive: true });
  expect(libraryService.root()).toBe(root);
  await expect(libraryService.existingRoot()).rejects.toThrow(`图库文件夹不存在: ${root}`);
});

// "..hidden" passes because only a whole first segment ".." climbs out.
it.each(["狗", "2024/春", "..hidden"])("files the group %s below its category", (name) => {
  const root = useLibraryRoot();

  expect(libraryService.groupDir("A", "T", name)).toBe(join(root, "A", "T", name));
  expect(libraryService.relPath("A", "T", name, "a.png")).toBe(`A/T/${name}/a.png`);
});

// "a/../../M" normalises to "..\M", which climbs. Backslash forms are refused on macOS too.
it.each(["..", "../M", "a/../../M", "a\\..\\..\\M", "/etc", "\\etc", "C:\\Users"])(
  "refuses the group name %s",
  (name) => {
    useLibraryRoot();
    const refusal = expect.objectContaining({ code: "E_PARAM" });

    expect(() => libraryService.groupDir("A", "T", name)).toThrow(refusal);
    expect(() => libraryService.relPath("A", "T", name, "a.png")).toThrow(refusal);
  },
);

it("judges by real paths what lies inside the library", () => {
  const root = writeTree(useLibraryRoot(), { "a.png": "" });
  symlinkSync(tempDir(), join(root, "out"));
  symlinkSync(join(root, "nowhere"), join(root, "dangling"));
  // The empty path is the root itself. A file yet to come counts as inside, a dangling link does
  // not.
  const candidates = ["", "..", "a.png", "not/yet.png", "out", "out/b.png", "dangling"];

  const inside = candidates.filter((path) => libraryService.isInsideLibrary(join(root, path)));

  expect(inside).toEqual(["a.png", "not/yet.png"]);
});
