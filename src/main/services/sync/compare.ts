/*
 * Compares the records of the library with the files found on the disk and sorts the differences
 * into four lists. Paths are matched first, which is cheap; only files that no record names are
 * hashed, and those hashes then tell a moved file from a missing one. Strays are reported last,
 * once it is known which of them belong to a move.
 */
import { stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { forEachInSlices } from "@main/lib/time-slice";
import { hashService } from "@main/services/hash";
import type { ImageLiteRow } from "@main/services/ingest";
import { isSkippedName, splitLibraryPath } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { runWorkerPool, type TaskContext } from "@main/services/task";
import { errorMessage } from "@shared/errors";
import type { SyncReport } from "@shared/types";
import { itemCodeOfFile } from "./item-code";
import type { DiskContents } from "./walk";

const HASH_WORKERS = 4;
/** Comparing a record takes far less time than the event that reports it. */
const RECORDS_PER_REPORT = 500;

export type Differences = Pick<SyncReport, "missing" | "moved" | "unregistered" | "nonStandard">;

/** A file at a path that no record has. */
interface StrayFile {
  relPath: string;
  sizeBytes: number;
  /**
   * Null when the file could not be read. It can then match no record but is still reported as a
   * stray.
   */
  hash: string | null;
}

/** By path first. A record without a file and a file without a record that have the same hash are a move. */
export async function compareWithDisk(
  root: string,
  records: ImageLiteRow[],
  disk: DiskContents,
  ctx: TaskContext,
): Promise<Differences> {
  const { absentRecords, strayPaths } = await matchByPath(records, disk);
  const total = absentRecords.length + strayPaths.length;
  // Counts on through both phases, hashing and comparing, so that the progress never jumps back.
  let done = 0;

  const strays = await runWorkerPool(HASH_WORKERS, strayPaths, async (relPath) => {
    ctx.throwIfCancelled();
    const stray = await examineStray(root, relPath);
    ctx.progress(++done, total, "计算文件哈希…");
    return stray;
  });
  // Of several strays with the same content the last one stands for the hash; the others are
  // reported as strays.
  const strayByHash = new Map<string, StrayFile>();
  await forEachInSlices(strays, (stray) => stray?.hash && strayByHash.set(stray.hash, stray));

  const differences: Differences = { missing: [], moved: [], unregistered: [], nonStandard: [] };
  const movedFiles = new Set<StrayFile>();
  await forEachInSlices(absentRecords, ({ id: imageId, name, file_path, file_hash }) => {
    ctx.throwIfCancelled();
    const file = strayByHash.get(file_hash);
    if (file) {
      movedFiles.add(file);
      differences.moved.push({ imageId, name, oldRelPath: file_path, newRelPath: file.relPath });
    } else {
      differences.missing.push({ imageId, name, filePath: file_path });
    }
    // With 3 strays and 1000 absent records the reports come at 500, 1000 and 1003.
    if (++done % RECORDS_PER_REPORT === 0 || done === total) ctx.progress(done, total, "比对差异…");
  });

  await forEachInSlices(strays, (stray) => {
    ctx.throwIfCancelled();
    if (stray && !movedFiles.has(stray)) reportStray(stray, differences);
  });
  ctx.progress(total, total, "盘点完成");
  return differences;
}

async function matchByPath(records: ImageLiteRow[], { files, unseen }: DiskContents) {
  const recordedPaths = new Set<string>();
  const absentRecords: ImageLiteRow[] = [];
  await forEachInSlices(records, (record) => {
    recordedPaths.add(record.file_path);
    // A record in a place the walk did not see is left out altogether, since calling it missing
    // would be a guess.
    if (!files.has(record.file_path) && !isUnseen(unseen, record.file_path)) absentRecords.push(record);
  });

  const strayPaths: string[] = [];
  await forEachInSlices(files, (relPath) => recordedPaths.has(relPath) || strayPaths.push(relPath));
  return { absentRecords, strayPaths };
}

/** Whether the walk has passed the path over, so that nothing is known of it. */
function isUnseen(places: Set<string>, relPath: string): boolean {
  // Tests every folder on the way down and the file itself: for a/b/c.png these are a, a/b and
  // a/b/c.png.
  return splitLibraryPath(relPath).some(
    (name, index, segments) => isSkippedName(name) || places.has(segments.slice(0, index + 1).join("/")),
  );
}

/** Null when the file has gone since its folder was listed. */
async function examineStray(root: string, relPath: string): Promise<StrayFile | null> {
  const path = join(root, relPath);
  const hash = await hashService.sha256(path).catch((error) => {
    logWarn("MAIN", `[sync] 哈希失败 ${relPath}: ${errorMessage(error)}`);
    return null;
  });
  // Asked after hashing, so a file that vanished meanwhile is dropped, while one that is merely
  // unreadable stays.
  const stats = await stat(path).catch(() => null);
  return stats && { relPath, sizeBytes: stats.size, hash };
}

/**
 * A stray whose path yields an item code can be offered for registration with it; of any other
 * only the path is kept.
 */
function reportStray({ relPath, sizeBytes }: StrayFile, { unregistered, nonStandard }: Differences): void {
  const parsed = itemCodeOfFile(relPath);
  if (parsed) unregistered.push({ relPath, filename: basename(relPath), sizeBytes, parsed });
  else nonStandard.push(relPath);
}
