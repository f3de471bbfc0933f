import { join, posix } from "node:path";
import { readFolderIfThere } from "@main/lib/folder";
import { TimeSlice } from "@main/lib/time-slice";
import { holdsHostCopy } from "@main/services/connection-state";
import { ingestRepository } from "@main/services/ingest";
import { modernPath, pathKey } from "./paths";

/**
 * How many of the archived designs lie in a folder, which may be about to become the library. Each of its
 * folders is listed once: to ask for 100,000 files one by one takes minutes on a network drive.
 */
export async function countDesignsAt(root: string): Promise<{ archived: number; found: number }> {
  const counts = { archived: 0, found: 0 };
  // A host's designs say nothing about the folder here.
  if (holdsHostCopy()) return counts;

  const listings = new Map<string, Set<string>>();
  const slice = new TimeSlice();
  for (const { file_path } of ingestRepository.listAllImagesLite()) {
    await slice.yieldIfSpent();
    const { dir, base } = posix.parse(modernPath(file_path));
    const names = listings.get(dir) ?? (await listNames(join(root, dir)));
    listings.set(dir, names);
    counts.archived++;
    if (names.has(pathKey(base))) counts.found++;
  }
  return counts;
}

async function listNames(folder: string): Promise<Set<string>> {
  return new Set((await readFolderIfThere(folder)).files.map(pathKey));
}
