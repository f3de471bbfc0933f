import { pathExists } from "@main/lib/files";
import { forEachInSlices, TimeSlice } from "@main/lib/time-slice";
import { type ImageLiteRow, ingestRepository } from "@main/services/ingest";
import { joinStoredPath, modernPath, pathKey } from "@main/services/library";
import type { DiskContents } from "./walk";

/**
 * One file is one path. A record may spell it with backslashes, as older versions did on Windows, or in
 * another letter case on a disk that ignores case; it then takes the disk's spelling, in the database and in
 * `records`.
 */
export async function adoptDiskSpelling(
  root: string,
  records: ImageLiteRow[],
  { files }: DiskContents,
): Promise<void> {
  const unmatched: ImageLiteRow[] = [];
  await forEachInSlices(records, (record) => files.has(record.file_path) || unmatched.push(record));
  if (unmatched.length === 0) return;

  const fileByKey = new Map<string, string>();
  await forEachInSlices(files, (relPath) => fileByKey.set(pathKey(relPath), relPath));

  const slice = new TimeSlice();
  for (const record of unmatched) {
    await slice.yieldIfSpent();
    const path = modernPath(record.file_path);
    const spelling = files.has(path) ? path : fileByKey.get(pathKey(path));
    if (!spelling) continue;
    // Where case counts, the record's own spelling finds nothing, and the file has really moved.
    if (spelling !== path && !(await pathExists(joinStoredPath(root, path)))) continue;
    const holder = ingestRepository.findByPath(spelling);
    if (holder && holder.id !== record.id) continue;
    ingestRepository.updateImagePath(record.id, spelling);
    record.file_path = spelling;
  }
}
