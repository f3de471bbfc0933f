import { join } from "node:path";
import { type FolderContents, readFolder } from "@main/lib/folder";
import { forEachInSlices } from "@main/lib/time-slice";
import { isSkippedName, isSupportedImageName } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import type { TaskContext } from "@main/services/task";
import { errorMessage } from "@shared/errors";

/** All paths are relative to the library root, in the form of `images.file_path`. */
export interface DiskContents {
  /** The image files, in walk order. */
  files: Set<string>;
  /** Links and unreadable folders. Nothing is known of what lies at or below them. */
  unseen: Set<string>;
}

/** Lists each folder once and asks for no file by itself. Links are not followed: they can form a loop. */
export async function collectDiskFiles(root: string, ctx: TaskContext): Promise<DiskContents> {
  const disk: DiskContents = { files: new Set(), unseen: new Set() };

  async function walk(folder: string): Promise<void> {
    ctx.throwIfCancelled();
    const pathOf = (name: string) => (folder ? `${folder}/${name}` : name);
    const contents = await listFolder(root, folder);
    if (!contents) {
      disk.unseen.add(folder);
      return;
    }
    for (const name of contents.links) disk.unseen.add(pathOf(name));
    await forEachInSlices(contents.files, (name) => {
      if (isSupportedImageName(name) && !isSkippedName(name)) disk.files.add(pathOf(name));
    });
    for (const name of contents.folders) if (!isSkippedName(name)) await walk(pathOf(name));
  }

  await walk("");
  ctx.throwIfCancelled();
  return disk;
}

async function listFolder(root: string, folder: string): Promise<FolderContents | null> {
  try {
    return await readFolder(join(root, folder));
  } catch (error) {
    // A scan that has seen nothing at all must not report that all is well.
    if (folder === "") throw error;
    logWarn("MAIN", `[sync] 目录无法读取，已跳过 ${folder}: ${errorMessage(error)}`);
    return null;
  }
}
