import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";
import { errorCode, errorMessage } from "@shared/errors";
import { inBatches } from "./in-batches";

/** The names in a folder, by what they stand for. */
export interface FolderContents {
  files: string[];
  folders: string[];
  /** Real links, which nobody should follow: they can lead out of the folder, or form a loop. */
  links: string[];
}

const LOOKUPS_AT_ONCE = 32;

/** Bins, snapshots and previews of Windows and of network drives. They lie in a disk's root, some everywhere. */
const SYSTEM_FOLDERS: ReadonlySet<string> = new Set([
  "$recycle.bin",
  "recycler",
  "system volume information",
  "lost+found",
  "#recycle",
  "@recycle",
  "#snapshot",
  "@recently-snapshot",
  "@eadir",
]);

export function isSystemFolderName(name: string): boolean {
  return SYSTEM_FOLDERS.has(name.toLowerCase());
}

/** What a system's file window leaves in any folder that it has shown. */
export function isSystemFileName(name: string): boolean {
  return /^(\.ds_store|thumbs\.db|desktop\.ini)$/i.test(name) || isCompanionName(name);
}

/** macOS keeps what a stick cannot store of "a.png" in "._a.png", which looks like a second picture. */
export function isCompanionName(name: string): boolean {
  return name.startsWith("._");
}

/**
 * Reads one level of any folder. What systems leave behind for themselves is left out. A folder that cannot
 * be read is an error and never an empty one: conclusions are drawn from what is missing in it.
 */
export async function readFolder(path: string): Promise<FolderContents> {
  const contents: FolderContents = { files: [], folders: [], links: [] };
  const unclear: string[] = [];
  for (const entry of await listEntries(path)) {
    const { name } = entry;
    if (isCompanionName(name)) continue;
    if (entry.isFile()) contents.files.push(name);
    else if (entry.isSymbolicLink()) unclear.push(name);
    else if (entry.isDirectory() && !isSystemFolderName(name)) contents.folders.push(name);
  }

  // On Windows a listing calls everything that OneDrive keeps in the cloud a link. Only `lstat` knows better.
  for (const names of inBatches(unclear, LOOKUPS_AT_ONCE)) {
    const found = await Promise.all(
      names.map(async (name) => ({ name, kind: await kindOf(join(path, name)) })),
    );
    for (const { name, kind } of found) contents[kind].push(name);
  }
  return contents;
}

/** For a folder that is made when it is first needed: before that it is empty. */
export async function readFolderIfThere(path: string): Promise<FolderContents> {
  try {
    return await readFolder(path);
  } catch (error) {
    if (errorCode(error) === "ENOENT") return { files: [], folders: [], links: [] };
    throw error;
  }
}

async function listEntries(path: string) {
  try {
    return await readdir(path, { withFileTypes: true });
  } catch (error) {
    const code = errorCode(error);
    // Often expected, and then nothing for the log, into which `errorMessage` writes.
    const reason = code === "ENOENT" ? "不存在" : errorMessage(error);
    throw Object.assign(new Error(`文件夹无法读取：${path}（${reason}）`), { code });
  }
}

async function kindOf(path: string): Promise<keyof FolderContents> {
  const stats = await lstat(path).catch(() => null);
  if (stats?.isFile()) return "files";
  return stats?.isDirectory() ? "folders" : "links";
}
