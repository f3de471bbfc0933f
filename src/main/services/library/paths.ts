import { statSync } from "node:fs";
import { join, resolve, sep } from "node:path";
import { isPathInside, isReallyInside } from "@main/services/lan-path-guard";
import { AppError } from "@shared/errors";

const ABSOLUTE_ON_ANY_PLATFORM = /^([a-z]:)?[/\\]/i;

/** Whether a stored path may be touched at all, judged by its text. */
export function isSafeLibraryRelPath(value: unknown): value is string {
  if (typeof value !== "string") return false;
  const path = value.trim();
  if (path.includes("\0") || ABSOLUTE_ON_ANY_PLATFORM.test(path)) return false;
  return splitLibraryPath(path).every((segment) => segment !== "" && segment !== "." && segment !== "..");
}

/** A library may have been written on another platform, so both separators count. */
export function splitLibraryPath(relPath: string): string[] {
  return relPath.split(/[/\\]+/);
}

/** The form in which paths are stored: with "/", which every system reads. */
export function toStoredPath(nativeRelPath: string): string {
  return nativeRelPath.split(sep).join("/");
}

/**
 * A stored path in today's form. Older versions on Windows, and partners that still run them, write
 * backslashes only. Beside a "/", a backslash is part of a name, as macOS allows it.
 */
export function modernPath(relPath: string): string {
  return relPath.includes("/") ? relPath : relPath.replaceAll("\\", "/");
}

/** Where a stored path leads on this machine, judged by the text alone. */
export function joinStoredPath(root: string, relPath: string): string {
  return join(root, modernPath(relPath));
}

/** Equal for all spellings that the disks of macOS and Windows take for one path. */
export function pathKey(relPath: string): string {
  return splitLibraryPath(relPath).join("/").normalize().toLowerCase();
}

/** Null when the path is not safe or leads out of the library, through a link too. The file need not exist. */
export function resolveLibraryFile(root: string, relPath: string): string | null {
  if (!isSafeLibraryRelPath(relPath)) return null;
  const absPath = joinStoredPath(resolve(root), relPath);
  return isPathInside(absPath, resolve(root)) && isReallyInside(absPath, root) ? absPath : null;
}

export function assertRootIsFolder(root: string): void {
  if (!isFolder(root)) throw new AppError("E_FS_NOT_FOUND", `图库文件夹不存在: ${root}`);
}

/** Links are followed. */
export function isFolder(path: string): boolean {
  try {
    return statSync(path).isDirectory();
  } catch {
    return false;
  }
}
