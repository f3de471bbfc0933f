/*
 * Plays several starts of the program against real sockets, partly within the test process and
 * partly with small child processes that hold the socket. The cases are a holder that runs, one
 * that crashed and one that is closing. The last two need a process that can die on its own, so
 * they spawn Node with an inline script.
 */
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { tempDir } from "@kit/temp";
import { expect, it, vi } from "vitest";
import { requestSingleInstanceLock } from "./single-instance";

const running = () => "running" as const;

// The long name alone takes 7 characters of 3 bytes, 8 times over: 168 bytes, past the limit of
// 100 that sends the socket out of the data folder.
it.each([
  ["a short path", "data"],
  ["a path too long for a socket", "很长的文件夹名".repeat(8)],
])("refuses a second start and tells the first, in a folder with %s", async (_, name) => {
  const userData = join(tempDir(), name);
  const otherUserData = tempDir();
  // A socket that does not fit into the folder goes to the system's temporary one.
  if (process.platform === "linux") vi.stubEnv("TMPDIR", tempDir());
  afterTest(() => vi.unstubAllEnvs());
  const onSecondStart = vi.fn(running);

  expect(await requestSingleInstanceLock(userData, onSecondStart)).toBe(true);
  expect(await requestSingleInstanceLock(userData, running)).toBe(false);
  expect(await requestSingleInstanceLock(otherUserData, running)).toBe(true);

  await vi.waitFor(() => expect(onSecondStart).toHaveBeenCalledOnce());
});

it.skipIf(process.platform === "win32")("lets exactly one of many starts win after a crash", async () => {
  const userData = tempDir();
  const socket = join(userData, "instance.sock");
  const listenAndCrash = `net.createServer().listen(process.argv[1], () => process.kill(process.pid, "SIGKILL"))`;
  // SIGKILL leaves no chance to clean up, so the socket file stays although nobody listens.
  spawnSync(process.execPath, ["-e", listenAndCrash, socket]);
  expect(existsSync(socket)).toBe(true);

  // All eight may find the socket dead at once. The gate lets one remove it and listen; the others
  // ask again, hear `running` and return false.
  const starts = Array.from({ length: 8 }, () => requestSingleInstanceLock(userData, running));

  expect((await Promise.all(starts)).filter(Boolean)).toHaveLength(1);
});

it.skipIf(process.platform === "win32")(
  "waits for a holder that is closing, and takes its place",
  async () => {
    const userData = tempDir();
    // The callback of `end` runs after the answer is written, so the exit does not cut off the
    // third one.
    const closeAfterThreeQuestions = `let asked = 0;
    net.createServer((socket) => socket.end("closing", () => ++asked === 3 && process.exit()))
      .listen(process.argv[1], () => console.log("listening"))`;
    const holder = spawn(process.execPath, ["-e", closeAfterThreeQuestions, join(userData, "instance.sock")]);
    // Subscribed early, because the exit comes while the lock request is still pending.
    const exited = once(holder, "exit");
    // Without this wait the lock could be taken before the holder listens, and nobody would ask it
    // anything.
    await once(holder.stdout, "data");

    expect(await requestSingleInstanceLock(userData, running)).toBe(true);
    // Code 0 without a signal shows that the holder heard all three questions before it left.
    expect(await exited).toEqual([0, null]);
  },
);
