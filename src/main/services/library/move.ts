import {
  lstatSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  type Stats,
  statSync,
  unlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, resolve } from "node:path";
import { tempPathBeside } from "@main/lib/files";
import { retryWhileHeldSync } from "@main/lib/held-files";
import { AppError, errorCode } from "@shared/errors";

/** How disks refuse a name: Windows answers as if a folder above were missing. */
const REFUSED_NAME = ["ENOENT", "EINVAL", "ENAMETOOLONG"];

/**
 * Moves a design, creating the target's folders. It never replaces anything, and whenever the process dies
 * the design is whole under one of its two names. A failure leaves it at `source`.
 *
 * Synchronous, so that no other request can take the target between the look and the rename. A hard link
 * would do both in one step, but the exFAT of most external drives has none.
 */
export function moveWithoutOverwrite(source: string, target: string): void {
  inFolder(dirname(target), () => {
    try {
      renameToFreeName(source, target);
    } catch (error) {
      if (errorCode(error) !== "EXDEV") throw error;
      moveAcrossDevices(source, target);
    }
  });
}

/**
 * Makes the folder if need be, and takes away again what it made when `use` fails. A drive may be unplugged
 * at any moment, and new folders in its empty mount point would pass for a library.
 */
export function inFolder<T>(folder: string, use: () => T): T {
  const topmostNew = makeFolder(folder);
  try {
    return use();
  } catch (error) {
    if (topmostNew) removeEmptyFolders(resolve(folder), topmostNew);
    throw error;
  }
}

/**
 * Makes the folders that are missing, and answers the topmost of them. Node's recursive `mkdir` would try for
 * ever where Windows refuses a name.
 */
export function makeFolder(folder: string): string | undefined {
  const missing: string[] = [];
  for (let path = resolve(folder); !entryAt(path) && dirname(path) !== path; path = dirname(path)) {
    missing.unshift(path);
  }
  for (const path of missing) {
    try {
      mkdirSync(path);
    } catch (error) {
      if (errorCode(error) === "EEXIST") continue;
      if (!REFUSED_NAME.includes(errorCode(error)) || !entryAt(dirname(path))) throw error;
      throw new AppError("E_FS_BAD_PATH", `图库所在的磁盘不接受文件夹名「${basename(path)}」，请改名后重试`);
    }
  }
  return missing[0];
}

/**
 * What lies at the path, a link as itself; undefined only when there is certainly nothing. Where the disk
 * gives no answer this fails, while `existsSync` would call the file missing.
 */
export function entryAt(path: string): Stats | undefined {
  try {
    return lstatSync(path, { throwIfNoEntry: false });
  } catch (error) {
    if (["ENOTDIR", "ENAMETOOLONG"].includes(errorCode(error))) return undefined;
    throw error;
  }
}

/** For a leftover whose staying does no harm. */
export function removeQuietly(file: string): void {
  try {
    unlinkSync(file);
  } catch {}
}

function removeEmptyFolders(folder: string, topmost: string): void {
  try {
    rmdirSync(folder);
    if (folder !== topmost) removeEmptyFolders(dirname(folder), topmost);
  } catch {
    // Somebody else uses it by now.
  }
}

function renameToFreeName(source: string, target: string): void {
  retryWhileHeldSync(() => {
    if (entryAt(target)) throw new AppError("E_STATE", `目标路径已存在，未覆盖：${target}`);
    renameSync(source, target);
  });
}

function moveAcrossDevices(source: string, target: string): void {
  const copy = tempPathBeside(target);
  try {
    // The source is about to go: a power cut must not find the only copy still in the system's cache.
    writeFileSync(copy, readFileSync(source), { flush: true });
    const { atime, mtime } = statSync(source);
    utimesSync(copy, atime, mtime);
    renameToFreeName(copy, target);
  } catch (error) {
    removeQuietly(copy);
    throw error;
  }

  try {
    unlinkSync(source);
  } catch (error) {
    // The copy is taken back only while the source is certainly still there.
    if (!entryAt(source)) return;
    removeQuietly(target);
    throw error;
  }
}
