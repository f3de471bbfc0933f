import type { Stats } from "node:fs";
import { dbService } from "@main/services/db";

/** To which disks round the times of their files. A library may have moved from one to another. */
const TIME_STEPS_MS = [1, 10, 1000, 2000];

interface FileStamp {
  size_bytes: number;
  modified_ms: number;
  file_hash: string;
}

/** The content that a library file had when it was last read, with the size and the time that tell a change. */
class FileStampStore {
  /** Undefined for a file that was never read; null when it has changed since. */
  findHash(relPath: string, { size, mtimeMs }: Stats): string | null | undefined {
    const stamp = dbService.connection
      .prepare<[string], FileStamp>(
        "SELECT size_bytes, modified_ms, file_hash FROM file_stamps WHERE file_path = ?",
      )
      .get(relPath);
    if (!stamp) return undefined;
    const isUnchanged = stamp.size_bytes === size && isSameTime(stamp.modified_ms, Math.trunc(mtimeMs));
    return isUnchanged ? stamp.file_hash : null;
  }

  save(relPath: string, { size, mtimeMs }: Stats, hash: string): void {
    dbService.connection
      .prepare("INSERT OR REPLACE INTO file_stamps VALUES (?, ?, ?, ?)")
      .run(relPath, size, Math.trunc(mtimeMs), hash);
  }
}

/** Files that were imported one after the other differ by less than the longest step, and may have equal sizes. */
function isSameTime(a: number, b: number): boolean {
  return TIME_STEPS_MS.some((step) => Math.abs(a - b) < step && (a % step === 0 || b % step === 0));
}

export const fileStampStore = new FileStampStore();
