/**
 * One process for each user-data folder. The first one listens on a socket (a named pipe on Windows);
 * a later one finds it answering, which also tells the first one of the second start.
 */

import { createHash } from "node:crypto";
import { mkdir, realpath, rm, stat } from "node:fs/promises";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { errorCode } from "@shared/errors";

const MAX_SOCKET_PATH_BYTES = 100;
const ATTEMPTS = 400;
const RETRY_MS = 25;
const ABANDONED_GATE_MS = 5000;

export async function requestSingleInstanceLock(userDataDir: string, onSecondStart: () => void) {
  await mkdir(userDataDir, { recursive: true });
  const address = socketAddress(await realpath(userDataDir));

  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    if (await isAnswering(address)) return false;
    if (await takeOver(address, onSecondStart)) return true;
    await sleep(RETRY_MS);
  }
  throw new Error("无法确认 Gravomi 是否已在运行，请稍后再试");
}

function socketAddress(userDataDir: string): string {
  const name = `gravomi-${createHash("sha256").update(userDataDir).digest("hex").slice(0, 24)}`;
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;

  const inFolder = join(userDataDir, "instance.sock");
  return Buffer.byteLength(inFolder) <= MAX_SOCKET_PATH_BYTES ? inFolder : join(tmpdir(), `${name}.sock`);
}

/** The system accepts the connection even while the first process is too busy to look at it. */
function isAnswering(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => {
      socket.end(() => resolve(true));
    });
    socket.on("error", () => resolve(false));
  });
}

/**
 * A crash leaves the socket file behind. Only one process at a time may remove it: otherwise the slower
 * of two starts would remove the socket that the faster one just made, and both would win.
 */
async function takeOver(address: string, onSecondStart: () => void): Promise<boolean> {
  if (process.platform === "win32") return listen(address, onSecondStart);

  const gate = `${address}.gate`;
  if (!(await enterGate(gate))) return false;
  try {
    if (await isAnswering(address)) return false;
    await rm(address, { force: true });
    return await listen(address, onSecondStart);
  } finally {
    await rm(gate, { recursive: true, force: true });
  }
}

async function enterGate(gate: string): Promise<boolean> {
  try {
    await mkdir(gate);
    return true;
  } catch (error) {
    if (errorCode(error) !== "EEXIST") throw error;
    const held = await stat(gate).catch(() => null);
    if (held && Date.now() - held.mtimeMs > ABANDONED_GATE_MS)
      await rm(gate, { recursive: true, force: true });
    return false;
  }
}

function listen(address: string, onSecondStart: () => void): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      socket.destroy();
      onSecondStart();
    });
    server.on("error", (error: NodeJS.ErrnoException) =>
      error.code === "EADDRINUSE" ? resolve(false) : reject(error),
    );
    server.listen(address, () => resolve(true)).unref();
  });
}
