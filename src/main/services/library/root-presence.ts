// An unplugged drive often leaves its mount point behind, as an empty folder at the library's path.

import { opendirSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { pathExists } from "@main/lib/files";
import { holdsHostCopy } from "@main/services/connection-state";
import { ingestRepository } from "@main/services/ingest";
import { AppError } from "@shared/errors";
import { THUMBNAILS_FOLDER } from "./file-kinds";
import { assertRootIsFolder } from "./paths";

export function assertRootExists(root: string): void {
  assertRootIsFolder(root);
  if (!isLeftBehind(root)) return;
  throw new AppError(
    "E_FS_NOT_FOUND",
    `图库根目录是空的，但图库中有图片，图库所在的磁盘可能没有连接：${root}。` +
      "请接好磁盘后重试；如果确实要使用这个空文件夹，请在「设置 → 图库」中重新选择它",
  );
}

export async function isRootPresent(root: string): Promise<boolean> {
  return (await pathExists(root)) && !isLeftBehind(root);
}

/** For a folder that the user has just chosen: however empty, it is the library from now on. */
export async function markChosenRoot(root: string): Promise<void> {
  if (isEmptyFolder(root)) await mkdir(join(root, THUMBNAILS_FOLDER));
}

/** On a partner the images are the host's, and say nothing about the folder here. */
function isLeftBehind(root: string): boolean {
  return isEmptyFolder(root) && !holdsHostCopy() && ingestRepository.hasImages();
}

function isEmptyFolder(path: string): boolean {
  try {
    const folder = opendirSync(path, { bufferSize: 1 });
    try {
      return folder.readSync() === null;
    } finally {
      folder.closeSync();
    }
  } catch {
    return false;
  }
}
