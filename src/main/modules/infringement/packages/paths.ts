// A package comes from outside, and must not make the application read anything beyond it.

import { join } from "node:path";
import { pathExists } from "@main/lib/files";
import { isPathInside, resolveRealPath } from "@main/services/lan-path-guard";

export const MANIFEST_FILE = "manifest.json";

export function isSafeRelative(path: string): boolean {
  return !/^[a-z]:/i.test(path) && path.split("/").every((segment) => segment !== "" && segment !== "..");
}

/** Null when nothing is there, or when a link leads out of the package. */
export async function findInPackage(root: string, ...segments: string[]): Promise<string | null> {
  const path = join(root, ...segments);
  if (!(await pathExists(path))) return null;
  const [realPath, realRoot] = [resolveRealPath(path), resolveRealPath(root)];
  return realPath && realRoot && isPathInside(realPath, realRoot) ? path : null;
}
