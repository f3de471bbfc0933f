import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { expect, it, vi } from "vitest";
import { requestSingleInstanceLock } from "./single-instance";

it.each([
  ["a short path", "data"],
  ["a path too long for a socket", "很长的文件夹名".repeat(8)],
])("refuses a second start and tells the first, in a folder with %s", async (_, name) => {
  const userData = join(tempDir(), name);
  const onSecondStart = vi.fn();

  expect(await requestSingleInstanceLock(userData, onSecondStart)).toBe(true);
  expect(await requestSingleInstanceLock(userData, () => {})).toBe(false);
  expect(await requestSingleInstanceLock(tempDir(), () => {})).toBe(true);

  await vi.waitFor(() => expect(onSecondStart).toHaveBeenCalledOnce());
});

it.skipIf(process.platform === "win32")("lets exactly one of many starts win after a crash", async () => {
  const userData = tempDir();
  const socket = join(userData, "instance.sock");
  const listenAndCrash = `net.createServer().listen(process.argv[1], () => process.kill(process.pid, "SIGKILL"))`;
  spawnSync(process.execPath, ["-e", listenAndCrash, socket]);
  expect(existsSync(socket)).toBe(true);

  const starts = Array.from({ length: 8 }, () => requestSingleInstanceLock(userData, () => {}));

  expect((await Promise.all(starts)).filter(Boolean)).toHaveLength(1);
});
