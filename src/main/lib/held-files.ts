/**
 * On Windows a virus scanner or the search indexer opens every fresh file for a moment, and a rename is
 * refused meanwhile. Elsewhere the same refusal is final.
 */

import { setTimeout as sleep } from "node:timers/promises";
import { errorCode } from "@shared/errors";

const WAITS_MS = [10, 30, 100, 300, 600];
/** Shorter, because the whole process stands still. */
const BLOCKING_WAITS_MS = [5, 15, 30, 50, 100];

export async function retryWhileHeld(rename: () => Promise<void>): Promise<void> {
  for (const waitMs of WAITS_MS) {
    try {
      return await rename();
    } catch (error) {
      if (!mayBeHeld(error)) throw error;
    }
    await sleep(waitMs);
  }
  await rename();
}

export function retryWhileHeldSync(rename: () => void): void {
  for (const waitMs of BLOCKING_WAITS_MS) {
    try {
      rename();
      return;
    } catch (error) {
      if (!mayBeHeld(error)) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, waitMs);
  }
  rename();
}

function mayBeHeld(error: unknown): boolean {
  return process.platform === "win32" && ["EPERM", "EBUSY"].includes(errorCode(error));
}
