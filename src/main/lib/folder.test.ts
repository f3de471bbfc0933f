/*
 * Checks how the entries of a folder are sorted into files, folders and links, and which failures
 * may pass for an empty folder. The trees are real; `readdir` is a spy that reads the disk unless
 * a test has queued one answer for it.
 */
import { symlinkSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { systemError, writeTree } from "@kit/tree";
import { afterEach, expect, it, vi } from "vitest";
import { readFolder, readFolderIfThere } from "./folder";

vi.mock("node:fs/promises", { spy: true });
// Also drops a queued answer that was not used, which would otherwise reach the next test.
afterEach(() => vi.resetAllMocks());

it("takes what OneDrive keeps in the cloud for files and folders, and real links for links", async () => {
  const folder = writeTree(tempDir(), { "a.png": "", "shop/b.png": "" });
  symlinkSync(join(folder, "a.png"), join(folder, "link.png"));
  // So Windows lists placeholders.
  const entries = ["a.png", "shop", "link.png"].map((name) => ({
    name,
    // All three entries answer alike, so only the `lstat` of each path can tell them apart.
    isFile: () => false,
    isDirectory: () => false,
    isSymbolicLink: () => true,
  }));
  vi.mocked(readdir).mockResolvedValueOnce(entries as never);

  expect(await readFolder(folder)).toEqual({ files: ["a.png"], folders: ["shop"], links: ["link.png"] });
});

it("leaves out what systems keep for themselves", async () => {
  // The mixed case matters: names are lowercased before they are looked up.
  const theirs = ["$RECYCLE.BIN", "System Volume Information", "#recycle", "@Recycle", "@eaDir"];
  const files = ["a.png", "._a.png", ...theirs.map((name) => `${name}/A_T_000001.png`)];
  const folder = writeTree(tempDir(), Object.fromEntries(files.map((file) => [file, ""])));

  expect(await readFolder(folder)).toEqual({ files: ["a.png"], folders: [], links: [] });
});

it("never takes a folder that cannot be read for an empty one", async () => {
  const folder = tempDir();
  vi.mocked(readdir).mockRejectedValueOnce(systemError("EMFILE"));

  await expect(readFolderIfThere(folder)).rejects.toMatchObject({
    code: "EMFILE",
    message: expect.stringContaining(`文件夹无法读取：${folder}`),
  });
  // The queued refusal is used up, so this call reaches the disk and gets ENOENT, the one code
  // that counts as empty.
  expect(await readFolderIfThere(join(folder, "gone"))).toEqual({ files: [], folders: [], links: [] });
});
