import { existsSync, lstatSync, realpathSync } from "node:fs";
import path from "node:path";
import { errorCode } from "@shared/errors";

type PathRules = Pick<typeof path, "relative" | "isAbsolute">;

/**
 * Whether `target` is `root` or lies below it, judged by the text alone: where links matter, pass real paths.
 * With `path.win32` or `path.posix` as `rules`, another platform's paths can be judged.
 */
export function isPathInside(target: string, root: string, rules: PathRules = path): boolean {
  const relative = rules.relative(root, target);
  const isOnAnotherDrive = rules.isAbsolute(relative);
  return !isOnAnotherDrive && !/^\.\.($|[/\\])/.test(relative);
}

/**
 * Whether the text names another machine's share that is none of the folders and in none of them. Windows logs
 * in to any share that is merely looked at, so such a path must not even be resolved.
 */
export function isForeignShare(target: string, folders: readonly string[]): boolean {
  const isShare = /^[/\\]{2}/.test(target);
  return isShare && !folders.some((folder) => isPathInside(target, folder, path.win32));
}

/** Whether `target` lies below `folder` once all links are resolved. The folder itself does not. */
export function isReallyInside(target: string, folder: string): boolean {
  if (isForeignShare(target, [folder])) return false;
  const realPath = resolveRealPath(path.resolve(target));
  const realFolder = resolveRealPath(path.resolve(folder));
  if (realPath === null || realFolder === null) return false;
  return realPath !== realFolder && isPathInside(realPath, realFolder);
}

/**
 * The path with every link resolved; one that does not exist yet is judged by its nearest existing ancestor.
 * Null for a dangling link, since nobody can tell where a write through it would land.
 */
export function resolveRealPath(absPath: string): string | null {
  const realPath = realPathOf(absPath);
  if (realPath !== null) return realPath;
  if (isLink(absPath)) return null;

  const ancestor = nearestExistingAncestor(absPath);
  const realAncestor = realPathOf(ancestor);
  return realAncestor === null ? null : path.join(realAncestor, path.relative(ancestor, absPath));
}

function realPathOf(absPath: string): string | null {
  try {
    return realpathSync.native(absPath);
  } catch (error) {
    // Windows knows no real path on a RAM disk and on some virtual drives.
    return errorCode(error) === "EISDIR" ? realpathSync(absPath) : null;
  }
}

function isLink(absPath: string): boolean {
  try {
    return lstatSync(absPath, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
  } catch {
    return false;
  }
}

function nearestExistingAncestor(absPath: string): string {
  const parent = path.dirname(absPath);
  return parent === absPath || existsSync(parent) ? parent : nearestExistingAncestor(parent);
}
