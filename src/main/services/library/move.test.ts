/*
 * Moves files in temporary folders and checks that a design is neither overwritten nor lost when a
 * step fails. `node:fs` is spied on, so a test can make one call fail as a disk would while the
 * others do their work, and then read back what is left.
 */
import {
  mkdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  unlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { readTree, systemError, writeTree } from "@kit/tree";
import { afterEach, describe, expect, it, vi } from "vitest";
import { moveWithoutOverwrite } from "./move";

vi.mock("node:fs", { spy: true });
afterEach(() => vi.resetAllMocks());

const failWith = (code: string) => () => {
  throw systemError(code);
};

// `existsSync` follows links and would call the dangling one free; the move looks with `lstat`.
it.each([
  ["a file", (path: string) => writeFileSync(path, "other")],
  ["a dangling link", (path: string) => symlinkSync("nowhere", path)],
])("never moves onto %s", (_what, occupy) => {
  const root = writeTree(tempDir(), { "a.png": "design" });
  occupy(join(root, "b.png"));
  const before = readTree(root);

  expect(() => moveWithoutOverwrite(join(root, "a.png"), join(root, "b.png"))).toThrow("目标路径已存在");
  expect(readTree(root)).toEqual(before);
});

// The parent folder exists, so ENOENT can only mean that the name itself is refused.
it("says which folder's name a disk refuses, and does not try for ever", () => {
  const root = writeTree(tempDir(), { "a.png": "design" });
  // As Windows answers for a question mark.
  vi.mocked(mkdirSync).mockImplementation(failWith("ENOENT"));

  expect(() => moveWithoutOverwrite(join(root, "a.png"), join(root, "新品?", "b.png"))).toThrow(
    "不接受文件夹名「新品?」",
  );
});

describe("across devices", () => {
  function moveToOtherDevice(root: string): void {
    // Just the first rename fails. The second, from the temporary copy to the target, must
    // succeed.
    vi.mocked(renameSync).mockImplementationOnce(failWith("EXDEV"));
    moveWithoutOverwrite(join(root, "a.png"), join(root, "far/b.png"));
  }

  it("moves the file with its time", () => {
    const root = writeTree(tempDir(), { "a.png": "design" });
    utimesSync(join(root, "a.png"), 1000, 1000);

    moveToOtherDevice(root);

    expect(readTree(root)).toEqual({ "far/b.png": "design" });
    // `utimesSync` takes seconds: 1000 s are 1,000,000 ms.
    expect(statSync(join(root, "far/b.png")).mtimeMs).toBe(1_000_000);
  });

  it("keeps the copy when the source is gone, although its deletion reports a failure", () => {
    const root = writeTree(tempDir(), { "a.png": "design" });
    // The file goes before the error comes. The move finds no source any more, so the target is
    // the only copy and must stay.
    vi.mocked(unlinkSync).mockImplementationOnce((path) => {
      rmSync(path);
      throw systemError("EIO");
    });

    moveToOtherDevice(root);

    expect(readTree(root)).toEqual({ "far/b.png": "design" });
  });

  // The first failure comes while the copy has its temporary name, the second when it is already
  // at the target. Failing once lets the cleanup's own `unlinkSync` work.
  it.each([
    ["the copy cannot be finished", utimesSync],
    ["the source cannot be deleted", unlinkSync],
  ])("leaves just the source when %s", (_when, failingCall) => {
    const root = writeTree(tempDir(), { "a.png": "design" });
    vi.mocked(failingCall).mockImplementationOnce(failWith("EIO"));

    expect(() => moveToOtherDevice(root)).toThrow("EIO");
    expect(readTree(root)).toEqual({ "a.png": "design" });
  });
});
