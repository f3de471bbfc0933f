// An unplugged drive often leaves its mount point behind, as an empty folder at the library's path.

import { readdirSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { pathExists } from "@main/lib/files";
import { holdsHostCopy } from "@main/services/connection-state";
import { ingestRepository } from "@main/services/ingest";
import { AppError } from "@shared/errors";
import { isSkippedName, THUMBNAILS_FOLDER } from "./file-kinds";
import { OWN_FOLDER } from "./own-folder";
import { assertRootIsFolder } from "./paths";

export function assertRootExists(root: string): void {
  assertRootIsFolder(root);
  if (!isLeftBehind(root)) return;
  throw new AppError(
    "E_FS_NOT_FOUND",
    `图库文件夹是空的，但图库中有图片，图库所在的磁盘可能没有连接：${root}。` +
      "请接好磁盘后重试；如果确实要使用这个空文件夹，请在「设置 → 图库 → 图库位置」中重新选择它",
  );
}

export async function isRootPresent(root: string): Promise<boolean> {
  return (await pathExists(root)) && !isLeftBehind(root);
}

/** For a folder that the user has just chosen: however empty, it is the library from now on. */
export async function markChosenRoot(root: string): Promise<void> {
  if (holdsNoDesigns(root)) await mkdir(join(root, OWN_FOLDER), { recursive: true });
}

/** On a partner the images are the host's, and say nothing about the folder here. */
function isLeftBehind(root: string): boolean {
  return holdsNoDesigns(root) && !holdsHostCopy() && ingestRepository.hasImages();
}

/** Our own folders don't count: a preview may have been written when the drive had just gone. */
function holdsNoDesigns(root: string): boolean {
  const names = namesIn(root);
  if (names === null || names.includes(OWN_FOLDER)) return false;
  // Earlier versions marked a chosen folder with an empty one for the thumbnails.
  if (names.includes(THUMBNAILS_FOLDER) && namesIn(join(root, THUMBNAILS_FOLDER))?.length === 0) return false;
  return names.every(isSkippedName);
}

/** Null when the folder cannot be read. A library's root holds a few names: one for each shop. */
function namesIn(path: string): string[] | null {
  try {
    return readdirSync(path);
  } catch {
    return null;
  }
}
