import { lstatSync, type Stats } from "node:fs";
import { join, resolve } from "node:path";
import { isSystemFileName, readFolder } from "@main/lib/folder";
import { forEachInSlices } from "@main/lib/time-slice";
import { isPathInside, isReallyInside } from "@main/services/lan-path-guard";
import { AppError, errorMessage } from "@shared/errors";
import type { TrashOperationFailure } from "@shared/types";
import { entryAt } from "../move";
import { isSafeLibraryRelPath, splitLibraryPath } from "../paths";
import { assertRootExists } from "../root-presence";
import { type Bucket, parseBucket, TRASH_ROOT } from "./buckets";

export const INVALID_ENTRY = "无效的回收站条目";

export interface BucketContents extends Bucket {
  path: string;
  /** Its regular files, sidecars included. */
  filenames: string[];
}

/** The file that an id from a page names; null for anything but a regular file inside the trash. */
function resolveTrashEntry(root: string, id: string): string | null {
  if (!isSafeLibraryRelPath(id) || splitLibraryPath(id)[0] !== TRASH_ROOT) return null;
  const trashDir = usableTrashDir(root);
  const path = resolve(root, id);
  if (trashDir === null || !isPathInside(path, trashDir)) return null;
  return statusOf(path)?.isFile() && isReallyInside(path, trashDir) ? path : null;
}

export function requireTrashEntry(root: string, id: string): string {
  const path = resolveTrashEntry(root, id);
  // The drive may have gone since the last one.
  if (path === null) assertRootExists(root);
  if (path === null) throw new AppError("E_FS_BAD_PATH", "路径非法、越界或文件不存在");
  return path;
}

/** Links are never followed. What cannot be read is an error, and no empty trash. */
export async function readBuckets(root: string): Promise<BucketContents[]> {
  const trashDir = usableTrashDir(root);
  if (trashDir === null) return [];

  const buckets: BucketContents[] = [];
  for (const name of (await readFolder(trashDir)).folders) {
    const bucket = parseBucket(name);
    if (!bucket) continue;
    const path = join(trashDir, name);
    const { files } = await readFolder(path);
    buckets.push({ ...bucket, path, filenames: files.filter((filename) => !isSystemFileName(filename)) });
  }
  return buckets;
}

export function entryId(bucket: string, filename: string): string {
  return `${TRASH_ROOT}/${bucket}/${filename}`;
}

/**
 * Handles each entry in one synchronous step, so that overlapping requests never see it half done, and
 * collects the failures.
 */
export async function forEachEntry(
  ids: readonly string[],
  handle: (id: string) => void,
): Promise<TrashOperationFailure[]> {
  const failed: TrashOperationFailure[] = [];
  await forEachInSlices(ids.map(String), (id) => {
    try {
      handle(id);
    } catch (error) {
      failed.push({ id, error: errorMessage(error) });
    }
  });
  return failed;
}

/** Of the entry itself, also when it is a link; undefined when it cannot be read. */
export function statusOf(path: string): Stats | undefined {
  try {
    return lstatSync(path);
  } catch {
    return undefined;
  }
}

/** Through a link in its place, a purge would delete files anywhere. */
function usableTrashDir(root: string): string | null {
  const trashDir = resolve(root, TRASH_ROOT);
  return entryAt(trashDir)?.isDirectory() && isReallyInside(trashDir, root) ? trashDir : null;
}
