import { readdir } from "node:fs/promises";
import { basename, join } from "node:path";
import { forEachInSlices } from "@main/lib/time-slice";
import { type ArchiveHierarchy, ingestRepository } from "@main/services/ingest";
import { pathKey, RESTORE_FALLBACK_DIR, readBuckets } from "@main/services/library";
import { leavesRoom } from "@main/services/seq";
import { runWorkerPool } from "@main/services/task";
import { errorCode } from "@shared/errors";
import { codePrefixOf } from "./code-prefix";

const FOLDERS_AT_ONCE = 16;
/** Whatever follows the number: an extension, or what the trash or a copy has added to the name. */
const NUMBER = /^(\d{6})(?![\d_])/;

/** The highest number among the group's item codes in the archive, in the trash and on the way back from it. */
export async function findHighestOnDisk(root: string, target: ArchiveHierarchy): Promise<number> {
  const categoryDir = join(root, target.store.code, target.category.code);
  const folders = await listFoldersOf(categoryDir, target);
  const archived = await runWorkerPool(FOLDERS_AT_ONCE, folders, (name) =>
    listNames(join(categoryDir, name), { recursive: true }),
  );
  const trashed = (await readBuckets(root)).map(({ filenames }) => filenames);
  const restored = await listNames(join(root, RESTORE_FALLBACK_DIR), { recursive: true });

  const prefix = codePrefixOf(target);
  let highest = 0;
  for (const names of [...archived, ...trashed, restored]) {
    await forEachInSlices(names, (name) => {
      highest = Math.max(highest, seqOf(basename(name), prefix));
    });
  }
  return highest;
}

/** Those of the groups that share the item codes, and those of no known group, such as one that was renamed. */
async function listFoldersOf(categoryDir: string, { category, group }: ArchiveHierarchy): Promise<string[]> {
  const groups = ingestRepository.listGroupsOf(category.id);
  const sharing = groups
    .filter(({ code }) => (code || null) === (group.code || null))
    .map(({ name }) => name);
  // Where the disk ignores letter case, "Dog" and "dog" are one folder.
  const own = new Set(sharing.map(pathKey));
  const foreign = new Set(groups.map(({ name }) => pathKey(name)).filter((key) => !own.has(key)));
  const listed = (await listNames(categoryDir)).filter((name) => !foreign.has(pathKey(name)));
  // That of "猫/狗" lies deeper.
  return [...listed, ...sharing.filter((name) => name.includes("/"))];
}

async function listNames(path: string, options: { recursive?: boolean } = {}): Promise<string[]> {
  try {
    return await readdir(path, options);
  } catch (error) {
    if (["ENOENT", "ENOTDIR"].includes(errorCode(error))) return [];
    throw error;
  }
}

/** Windows and macOS take another letter case for the same name. */
function seqOf(filename: string, prefix: string): number {
  if (filename.slice(0, prefix.length).toUpperCase() !== prefix.toUpperCase()) return 0;
  const seq = Number(NUMBER.exec(filename.slice(prefix.length))?.[1] ?? 0);
  return leavesRoom(seq) ? seq : 0;
}
