import { randomUUID } from "node:crypto";
import { mkdirSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { access, chmod, copyFile, mkdir, readdir, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { errorCode } from "@shared/errors";
import { retryWhileHeld, retryWhileHeldSync } from "./held-files";

const TEMP_NAME = /^\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp$/;
/** No write pauses for that long. */
const ABANDONED_AFTER_MS = 60_000;
/** How the temporary names of this process begin. */
const RUN_MARK = `.${randomUUID().slice(0, 8)}`;

/** Links are followed, so a dangling one does not exist. */
export function pathExists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  );
}

/** Links are followed. */
export function isRegularFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** The first of the paths that names a file, and not a folder; null when none does. */
export async function firstRegularFile(paths: readonly string[]): Promise<string | null> {
  for (const path of paths) {
    const stats = await stat(path).catch(() => null);
    if (stats?.isFile()) return path;
  }
  return null;
}

/** For a folder that the user may have chosen: on Windows `mkdir` fails for the root of a drive ("E:\"). */
export async function ensureFolder(path: string): Promise<void> {
  try {
    await mkdir(path, { recursive: true });
  } catch (error) {
    if (errorCode(error) !== "EPERM" || !(await pathExists(path))) throw error;
  }
}

/**
 * `copyFile`, but for the rights of the copy: that of a read-only file would be one too, and on Windows nobody
 * could replace or delete it.
 */
export async function copyAsWritable(source: string, target: string, mode = 0): Promise<void> {
  await copyFile(source, target, mode);
  // Some network drives have no rights to change.
  await chmod(target, 0o644).catch(() => {});
}

/** `createFileInFolder`, except that missing folders are created. */
export async function createFileAtomically<T>(
  path: string,
  write: (tempPath: string) => Promise<T>,
): Promise<T> {
  await ensureFolder(dirname(path));
  return createFileInFolder(path, write);
}

/**
 * Lets `write` fill a temporary file, which then takes the place of `path`: a reader, or the next start
 * after a kill, finds the old file or the new one and never half of it.
 */
export async function createFileInFolder<T>(
  path: string,
  write: (tempPath: string) => Promise<T>,
): Promise<T> {
  const tempPath = tempPathBeside(path);
  try {
    const result = await write(tempPath);
    await retryWhileHeld(() => rename(tempPath, path));
    return result;
  } catch (error) {
    // The first failure is the one that tells the cause.
    await rm(tempPath, { force: true }).catch(() => {});
    throw error;
  }
}

export function writeFileAtomically(path: string, content: string | Uint8Array): Promise<void> {
  return createFileAtomically(path, (tempPath) => writeFile(tempPath, content));
}

/** For small files only. */
export function writeFileAtomicallySync(path: string, content: string | Uint8Array): void {
  const tempPath = tempPathBeside(path);
  mkdirSync(dirname(path), { recursive: true });
  try {
    writeFileSync(tempPath, content);
    retryWhileHeldSync(() => renameSync(tempPath, path));
  } finally {
    rmSync(tempPath, { force: true });
  }
}

/** A rename is atomic only within one disk. The leading dot keeps a leftover out of the inventory. */
export function tempPathBeside(path: string): string {
  return join(dirname(path), `${RUN_MARK}${randomUUID().slice(8)}.tmp`);
}

/** Removes what a kill left in a folder of the user's, where another computer may be writing. Never fails. */
export async function removeAbandonedFiles(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  for (const name of names.filter(isLeftFromEarlierRun)) {
    const path = join(folder, name);
    const stats = await stat(path).catch(() => null);
    // A copy takes over the other time stamps of its source.
    if (stats && Date.now() - stats.ctimeMs > ABANDONED_AFTER_MS)
      await rm(path, { force: true }).catch(() => {});
  }
}

export function isTempName(filename: string): boolean {
  return TEMP_NAME.test(filename);
}

/** A temporary file that nobody is writing any more. */
export function isLeftFromEarlierRun(filename: string): boolean {
  return isTempName(filename) && !filename.startsWith(RUN_MARK);
}
