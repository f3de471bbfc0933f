import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { TimeSlice } from "@main/lib/time-slice";
import { isSkippedName, isSupportedImageName } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import type { TaskContext } from "@main/services/task";
import { errorMessage } from "@shared/errors";

/** All paths are relative to the library root, in the form of `images.file_path`. */
export interface DiskContents {
  /** The image files, in walk order. */
  files: Set<string>;
  /** Links, skipped names and unreadable folders. Nothing is known of what lies at or below them. */
  unseen: Set<string>;
}

/** Lists each folder once and asks for no file by itself. Links are not followed: they can form a loop. */
export async function collectDiskFiles(root: string, ctx: TaskContext): Promise<DiskContents> {
  const disk: DiskContents = { files: new Set(), unseen: new Set() };
  const slice = new TimeSlice();

  async function walk(folder: string): Promise<void> {
    ctx.throwIfCancelled();
    const entries = await listFolder(root, folder);
    if (!entries) disk.unseen.add(folder);

    for (const entry of entries ?? []) {
      const relPath = join(folder, entry.name);
      if (isSkippedName(entry.name) || entry.isSymbolicLink()) disk.unseen.add(relPath);
      else if (entry.isDirectory()) await walk(relPath);
      else if (entry.isFile() && isSupportedImageName(entry.name)) disk.files.add(relPath);
      if (slice.isSpent) await slice.yieldIfSpent();
    }
  }

  await walk("");
  ctx.throwIfCancelled();
  return disk;
}

async function listFolder(root: string, folder: string): Promise<Dirent[] | null> {
  try {
    return await readdir(join(root, folder), { withFileTypes: true });
  } catch (error) {
    // A scan that has seen nothing at all must not report that all is well.
    if (folder === "") throw error;
    logWarn("MAIN", `[sync] 目录无法读取，已跳过 ${folder}: ${errorMessage(error)}`);
    return null;
  }
}
