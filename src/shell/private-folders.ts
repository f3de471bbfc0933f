// Other users of the computer must neither read our files nor slip theirs in. On Windows, which has no
// such modes and owners, the folders lie in the user's profile and are private already.

import { createHash } from "node:crypto";
import { chmodSync, lstatSync, mkdirSync, type Stats, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

const OWNER_ONLY = 0o700;
const GROUP_AND_OTHERS = 0o077;

/** Creates the folder, or closes an existing one to others. The user may have made it a link. */
export function claimUserDataDir(path: string): void {
  if (!claim(path, statSync)) throw new Error(`数据目录属于这台电脑的其他用户，无法使用：${path}`);
}

/** Our names in places that the programs with other data folders use too. */
export function nameOfDataFolder(userDataDir: string): string {
  return `gravomi-${createHash("sha256").update(userDataDir).digest("hex").slice(0, 24)}`;
}

/** For one data folder alone, because every start empties it. */
export function tempDirOf(userDataDir: string): string {
  const dir = join(privateTempDir(userDataDir), nameOfDataFolder(userDataDir));
  mkdirSync(dir, { recursive: true, mode: OWNER_ONLY });
  return dir;
}

/** Checked on every call: the system may clear its temporary folder while we run. */
export function privateTempDir(userDataDir: string): string {
  const systemDir = tmpdir();
  if (isPrivate(statSync(systemDir))) return systemDir;

  // In a shared folder, anybody may have been there first, also with a link.
  const ownDir = join(systemDir, `gravomi-${process.getuid?.()}`);
  const existing = lstatSync(ownDir, { throwIfNoEntry: false });
  if ((!existing || existing.isDirectory()) && claim(ownDir, lstatSync)) return ownDir;

  const fallback = join(userDataDir, "tmp");
  mkdirSync(fallback, { recursive: true, mode: OWNER_ONLY });
  return fallback;
}

function claim(path: string, inspect: (path: string) => Stats): boolean {
  mkdirSync(path, { recursive: true, mode: OWNER_ONLY });
  const stats = inspect(path);
  if (!isOurs(stats)) return false;
  if (!isPrivate(stats)) chmodSync(path, OWNER_ONLY);
  return true;
}

function isOurs({ uid }: Stats): boolean {
  return !process.getuid || uid === process.getuid();
}

function isPrivate(stats: Stats): boolean {
  return !process.getuid || (isOurs(stats) && (stats.mode & GROUP_AND_OTHERS) === 0);
}
