/*
 * Checks the two questions that fsGuardService answers: whether a folder can be written to, and
 * whether another program holds it. The work is done on real temporary folders, while single calls
 * of node:fs/promises are made to fail with the code that a test needs. For the lock, either a
 * script plays the part of lsof or the platform is set to win32, which leads to the renaming probe
 * on every system.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { mkdir, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { installTestShell, testShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { afterEach, describe, expect, it, vi } from "vitest";
import { fsGuardService } from "./index";

// Permissions do not stop an administrator, and only Windows refuses to rename a folder in use.
vi.mock("node:fs/promises", { spy: true });
const realFs = await vi.importActual<typeof import("node:fs/promises")>("node:fs/promises");

/**
 * Without a code it stands for an error that names no cause.
 */
const systemError = (code?: string) => Object.assign(new Error("refused"), { code });

afterEach(() => {
  // A lasting mockRejectedValue would otherwise reach into the next test.
  vi.resetAllMocks();
  vi.unstubAllEnvs();
});

describe("ensureOutputWritable", () => {
  it("creates a missing folder and leaves it empty", async () => {
    const dir = join(tempDir(), "a", "b", "c");

    await fsGuardService.ensureOutputWritable(dir);

    expect(readdirSync(dir)).toEqual([]);
  });

  it("accepts the root of a drive, which Windows refuses to create although it is there", async () => {
    const drive = tempDir();
    vi.mocked(mkdir).mockRejectedValue(systemError("EPERM"));

    await fsGuardService.ensureOutputWritable(drive);

    // The same refusal must still count when the folder is not there.
    await expect(fsGuardService.ensureOutputWritable(join(drive, "new"))).rejects.toThrow("写入权限");
  });

  it("refuses a blank path, and a folder that cannot be created", async () => {
    const file = join(tempDir(), "file");
    writeFileSync(file, "");

    await expect(fsGuardService.ensureOutputWritable("  ")).rejects.toThrow("未选择输出目录");
    // EEXIST has no text of its own, so the general one shows the code in parentheses.
    await expect(fsGuardService.ensureOutputWritable(file)).rejects.toThrow(`（EEXIST）：${file}，`);
  });

  it.each([
    ["ENOENT", "所在磁盘可能已断开"],
    ["ENOSPC", "所在的磁盘空间不足"],
    ["EROFS", "位于只读磁盘"],
    ["EPERM", "没有输出目录的写入权限"],
    ["EBUSY", "正被其他程序占用"],
    [undefined, "输出目录当前不可写入："],
  ])("names the cause of %s and removes the probe", async (code, cause) => {
    const dir = tempDir();
    // The probe is really written before the failure; otherwise there would be nothing to remove
    // and the last check would prove nothing.
    vi.mocked(writeFile).mockImplementationOnce(async (probe) => {
      await realFs.writeFile(probe, "o");
      throw systemError(code);
    });

    await expect(fsGuardService.ensureOutputWritable(dir)).rejects.toMatchObject({
      code: "E_FS_LOCKED",
      message: expect.stringContaining(cause),
    });
    expect(readdirSync(dir)).toEqual([]);
  });
});

describe.skipIf(process.platform === "win32")("isLocked, asking lsof", () => {
  it.each([
    { output: "", holders: [] },
    { output: "COMMAND PID\nPreview 7\nFinder 8\nPreview 7\n\n", holders: ["Preview", "Finder"] },
  ])("names the holders $holders", async ({ output, holders }) => {
    const bin = tempDir();
    // Exits with 1 even when it lists holders, so the answer has to come from the output. The
    // heading is dropped and the second Preview merged, which leaves two names.
    writeFileSync(join(bin, "lsof"), `#!/bin/sh\nprintf '${output}'\nexit 1\n`, { mode: 0o755 });
    vi.stubEnv("PATH", bin);

    expect(await fsGuardService.isLocked(tempDir())).toEqual({ locked: holders.length > 0, holders });
    // An answer from lsof suffices, even an empty one; the folder must not be touched.
    expect(rename).not.toHaveBeenCalled();
  });

  it("tries to rename the folder when lsof is not installed", async () => {
    // With an empty folder as PATH, lsof cannot be started: the error code is then a string and
    // there is no output, which counts as no answer.
    vi.stubEnv("PATH", tempDir());
    vi.mocked(rename).mockRejectedValueOnce(systemError("EBUSY"));

    expect(await fsGuardService.isLocked(tempDir())).toEqual({ locked: true, holders: [] });
  });
});

describe("isLocked on Windows", () => {
  function makeFolder() {
    installTestShell({ platform: "win32" });
    const parent = tempDir();
    mkdirSync(join(parent, "designs"));
    return { parent, dir: join(parent, "designs") };
  }

  it("finds idle and missing folders free, and gives the folder its name back at a second try", async () => {
    const { parent, dir } = makeFolder();
    // The first rename, to the probe name, is real; the second, back again, is refused; the third
    // comes after 50 ms and is real again.
    vi.mocked(rename).mockImplementationOnce(realFs.rename).mockRejectedValueOnce(systemError("EPERM"));

    expect(await fsGuardService.isLocked(dir)).toEqual({ locked: false, holders: [] });
    // Renaming a missing folder gives ENOENT, which counts as free.
    expect(await fsGuardService.isLocked(join(parent, "missing"))).toEqual({ locked: false, holders: [] });
    expect(readdirSync(parent)).toEqual(["designs"]);
  });

  it("tells the user where a folder is that could not be given its name back", async () => {
    const { parent, dir } = makeFolder();
    // Each way back is refused: five tries with pauses of 50, 200, 500 and 1000 ms, so this test
    // takes about 1.75 seconds.
    vi.mocked(rename).mockImplementationOnce(realFs.rename).mockRejectedValue(systemError("EPERM"));

    expect(await fsGuardService.isLocked(dir)).toEqual({ locked: true, holders: [] });
    // The only entry left in the parent is the folder under its probe name, and the message must
    // contain that path.
    expect(testShell().errorBoxes[0]?.message).toContain(join(parent, readdirSync(parent)[0]!));
  });
});
