/**
 * One process for each user-data folder. The first one listens on a socket (a named pipe on Windows);
 * a later one finds it answering, which also tells the first one of the second start.
 */

import { rmSync } from "node:fs";
import { mkdir, realpath, rm, stat } from "node:fs/promises";
import { connect, createServer } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { errorCode } from "@shared/errors";
import { claimUserDataDir, nameOfDataFolder, privateTempDir } from "./private-folders";

const MAX_SOCKET_PATH_BYTES = 100;
/** Long enough for a process that is still shutting down. */
const ATTEMPTS = 800;
const RETRY_MS = 25;
const ABANDONED_GATE_MS = 5000;
const ANSWER_TIMEOUT_MS = 3000;

/** What the holder of the lock answers. A start that finds it closing waits for its place. */
export type HolderState = "running" | "closing";

export async function requestSingleInstanceLock(userDataDir: string, onSecondStart: () => HolderState) {
  claimUserDataDir(userDataDir);
  const address = socketAddress(await realpath(userDataDir));

  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const holder = await askHolder(address);
    if (holder === "running") return false;
    if (!holder && (await takeOver(address, onSecondStart))) return true;
    await sleep(RETRY_MS);
  }
  throw new Error("无法确认 Gravomi 是否已在运行，请稍后再试");
}

function socketAddress(userDataDir: string): string {
  const name = nameOfDataFolder(userDataDir);
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;

  const inFolder = join(userDataDir, "instance.sock");
  return Buffer.byteLength(inFolder) <= MAX_SOCKET_PATH_BYTES
    ? inFolder
    : join(privateTempDir(userDataDir), `${name}.sock`);
}

/** Null when nobody listens. A holder that is too busy to answer counts as running. */
function askHolder(address: string): Promise<HolderState | null> {
  return new Promise((resolve) => {
    const socket = connect(address).setTimeout(ANSWER_TIMEOUT_MS);
    const settle = (state: HolderState | null) => {
      resolve(state);
      socket.destroy();
    };
    socket.on("data", (answer) => settle(String(answer) === "closing" ? "closing" : "running"));
    socket.on("timeout", () => settle("running"));
    socket.on("error", () => settle(null)).on("close", () => settle(null));
  });
}

/**
 * A crash leaves the socket file behind. Only one process at a time may remove it: otherwise the slower
 * of two starts would remove the socket that the faster one just made, and both would win.
 */
async function takeOver(address: string, onSecondStart: () => HolderState): Promise<boolean> {
  if (process.platform === "win32") return listen(address, onSecondStart);

  const gate = `${address}.gate`;
  if (!(await enterGate(gate))) return false;
  try {
    if (await askHolder(address)) return false;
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

function listen(address: string, onSecondStart: () => HolderState): Promise<boolean> {
  return new Promise((resolve, reject) => {
    // The other start may have given up waiting, which is no failure of this process.
    const server = createServer((socket) => socket.on("error", () => {}).end(onSecondStart()));
    server.on("error", (error: NodeJS.ErrnoException) =>
      error.code === "EADDRINUSE" ? resolve(false) : reject(error),
    );
    server.listen(address, () => resolve(true)).unref();
    // No backup tool and no stick can copy a socket.
    if (process.platform !== "win32") server.on("listening", () => removeAtExit(address));
  });
}

function removeAtExit(address: string): void {
  process.once("exit", () => rmSync(address, { force: true }));
}
