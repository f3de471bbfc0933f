// Which number each new design gets.

import { stat } from "node:fs/promises";
import { join, parse } from "node:path";
import { readFolderIfThere } from "@main/lib/folder";
import { TimeSlice } from "@main/lib/time-slice";
import { hashService } from "@main/services/hash";
import { type ArchiveHierarchy, ingestRepository } from "@main/services/ingest";
import { libraryService } from "@main/services/library";
import { namingService } from "@main/services/naming";
import { leavesRoom } from "@main/services/seq";
import { countUsedCodes } from "@main/services/used-codes";
import { destinationOf } from "./destination";
import type { HashedFile } from "./intake";

export interface NumberedFile extends HashedFile {
  seq: number;
  /** The archive holds this content under this number already, only without a record. */
  isArchived: boolean;
}

interface UnrecordedFile {
  path: string;
  seq: number;
}

/** A number whose file is then skipped, fails or is cancelled is never given out again. */
export async function reserveNumbers(
  files: HashedFile[],
  root: string,
  target: ArchiveHierarchy,
): Promise<NumberedFile[]> {
  const unrecorded = await findUnrecorded(files, target);
  const ownNumberOf = (file: HashedFile) => {
    const { path, seq } = unrecorded.get(file.hash) ?? {};
    return seq && destinationOf(file, root, target, seq).absPath === path ? seq : null;
  };
  const ownNumbers = files.map(ownNumberOf);
  const newCount = ownNumbers.filter((seq) => seq === null).length;

  await countUsedCodes(target);
  const { store, category, group } = target;
  let next = newCount && ingestRepository.allocateGroupSeq(store.id, category.id, group, newCount);
  return files.map((file, index) => {
    const ownNumber = ownNumbers[index];
    return { ...file, seq: ownNumber ?? next++, isArchived: Boolean(ownNumber) };
  });
}

/**
 * A kill, or a database that was put back from a backup, leaves designs in the archive without a record. One
 * that is then imported again keeps its item code, which may be on a product by now.
 */
async function findUnrecorded(
  files: HashedFile[],
  { store, category, group }: ArchiveHierarchy,
): Promise<Map<string, UnrecordedFile>> {
  const folder = libraryService.groupDir(store.code, category.code, group.name);
  const sizes = new Set(files.map(({ sizeBytes }) => sizeBytes));
  const found = new Map<string, UnrecordedFile>();
  const slice = new TimeSlice();
  for (const filename of (await readFolderIfThere(folder)).files) {
    await slice.yieldIfSpent();
    const { name } = parse(filename);
    const seq = namingService.parse(name)?.seq;
    if (!seq || !leavesRoom(seq) || ingestRepository.findByName(name)) continue;

    const path = join(folder, filename);
    const stats = await stat(path).catch(() => null);
    if (stats?.isFile() && sizes.has(stats.size)) found.set(await hashService.sha256(path), { path, seq });
  }
  return found;
}
