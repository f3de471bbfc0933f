import { execFileSync } from "node:child_process";
import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { expect } from "vitest";
import { tempDir } from "./temp";

const PRELOAD = fileURLToPath(new URL("faulty-disk-preload.cjs", import.meta.url));

/** Files are named by the end of their path. */
export interface DiskFaults {
  /** This file cannot be opened, even by root. */
  unreadable?: string;
  /** The disk is full whenever a copy has reached this size. */
  fullAtBytes?: number;
  /** The writing of this thumbnail, which is the last thing done for an imported picture, waits for `resume`. */
  pauseAt?: string;
  /** The process is killed as soon as a file has been moved here. */
  crashAt?: string;
  /** The process is killed at the nth step below this folder: before each change to a file, and after each move. */
  crashAtStep?: { step: number; below: string };
}

/** Gives an application a disk that fails at exact points: `startApp({ env: disk.env })`. */
export function faultyDisk(faults: DiskFaults = {}) {
  const pauseFile = join(tempDir(), "paused");
  const resumeFile = `${pauseFile}-over`;
  const [silentFolder, silence] = [`${pauseFile}-silent`, `${pauseFile}-silence`];
  return {
    env: {
      NODE_OPTIONS: `--require ${JSON.stringify(PRELOAD)}`,
      DISK_FAULTS: JSON.stringify({ ...faults, pauseFile, resumeFile, silentFolder, silence }),
    },
    paused: () => expect.poll(() => existsSync(pauseFile), { timeout: 30_000 }).toBe(true),
    resume: () => writeFileSync(resumeFile, ""),
    /** From now on this folder is on a network drive that gives no answer. Not on Windows. */
    silence(folder: string) {
      writeFileSync(silentFolder, folder);
      execFileSync("mkfifo", [silence]);
    },
  };
}
