/*
 * Checks the folder claims on real directories, with TMPDIR redirected to a folder that the test
 * controls. A sticky, world-writable directory plays the shared temporary folder, and a raised uid
 * makes what already lies on the disk look foreign. The environment and `process.getuid` belong to
 * the whole process, so the stubs are undone after each test.
 */
import { chmodSync, mkdirSync, statSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { afterEach, describe, expect, it, vi } from "vitest";
import { claimUserDataDir, privateTempDir, tempDirOf } from "./private-folders";

const modeOf = (path: string) => statSync(path).mode & 0o777;
const ownFolderIn = (shared: string) => join(shared, `gravomi-${process.getuid!()}`);

function shareTempDir(): string {
  const shared = tempDir();
  chmodSync(shared, 0o1777);
  vi.stubEnv("TMPDIR", shared);
  return shared;
}

/** Whatever is on the disk then belongs to somebody else. */
function becomeAnotherUser(): void {
  const posix = process as { getuid(): number };
  const other = posix.getuid() + 1;
  vi.spyOn(posix, "getuid").mockReturnValue(other);
}

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

it("gives each data folder a temporary folder of its own", () => {
  vi.stubEnv("TMPDIR", tempDir());
  // The repeated /data/a must give the same path again: three calls, two distinct folders.
  const dirs = ["/data/a", "/data/b", "/data/a"].map(tempDirOf);

  expect(new Set(dirs).size).toBe(2);
  for (const dir of dirs) expect(statSync(dir).isDirectory()).toBe(true);
});

describe.skipIf(process.platform === "win32")("on a computer with other users", () => {
  it("closes the user-data folder and our part of the temporary folder to them", () => {
    const userData = tempDir();
    // Others can read 0o755, so the claim has to tighten a folder that already exists.
    chmodSync(userData, 0o755);
    const own = ownFolderIn(shareTempDir());

    claimUserDataDir(userData);

    expect(privateTempDir(userData)).toBe(own);
    expect([modeOf(userData), modeOf(own)]).toEqual([0o700, 0o700]);
  });

  it("uses no folder or link that one of them made first", () => {
    const userData = tempDir();
    const shared = shareTempDir();
    // The link leads to a directory of our own, so only `lstatSync` can tell it from a proper
    // folder.
    symlinkSync(userData, ownFolderIn(shared));
    expect(privateTempDir(userData)).toBe(join(userData, "tmp"));

    becomeAnotherUser();
    // The name now contains the raised uid and so avoids the link above, while the new directory
    // still carries the real uid.
    mkdirSync(ownFolderIn(shared));
    expect(privateTempDir(userData)).toBe(join(userData, "tmp"));
    expect(() => claimUserDataDir(userData)).toThrow("其他用户");
  });
});
