import type { Stats } from "node:fs";
import { dbService } from "@main/services/db";

/** exFAT, the file system of most external drives, keeps times to two seconds. */
const TIME_STEP_MS = 2000;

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
    const isUnchanged = stamp.size_bytes === size && Math.abs(stamp.modified_ms - mtimeMs) < TIME_STEP_MS;
    return isUnchanged ? stamp.file_hash : null;
  }

  save(relPath: string, { size, mtimeMs }: Stats, hash: string): void {
    dbService.connection
      .prepare("INSERT OR REPLACE INTO file_stamps VALUES (?, ?, ?, ?)")
      .run(relPath, size, Math.trunc(mtimeMs), hash);
  }
}

export const fileStampStore = new FileStampStore();
