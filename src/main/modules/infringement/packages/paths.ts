// A package comes from outside, and must not make the application read anything beyond it.

import { stat } from "node:fs/promises";
import { join } from "node:path";
import { pathExists } from "@main/lib/files";
import { readRegularFile } from "@main/lib/picture-file";
import { isPathInside, resolveRealPath } from "@main/services/lan-path-guard";

export const MANIFEST_FILE = "manifest.json";

export function isSafeRelative(path: string): boolean {
  return !/^[a-z]:/i.test(path) && path.split("/").every((segment) => segment !== "" && segment !== "..");
}

/**
 * Null when nothing is there, or when a link leads out of the package. The record of "é.png" may name it in one
 * character and the file, packed on a Mac, in two.
 */
export async function findInPackage(root: string, ...segments: string[]): Promise<string | null> {
  const written = join(...segments);
  for (const relPath of new Set([written, written.normalize("NFC"), written.normalize("NFD")])) {
    const path = join(root, relPath);
    if (!(await pathExists(path))) continue;
    const [realPath, realRoot] = [resolveRealPath(path), resolveRealPath(root)];
    return realPath && realRoot && isPathInside(realPath, realRoot) ? path : null;
  }
  return null;
}

/** A zip of a few kilobytes may unpack to more than the memory holds. */
export async function readUpTo(path: string, limitMb: number): Promise<Buffer> {
  if ((await stat(path)).size > limitMb * 2 ** 20) throw new Error(`文件超过 ${limitMb}MB 上限`);
  return readRegularFile(path);
}
