// What the files of the library hold. A library has years of designs, so only what has changed is read.

import type { Stats } from "node:fs";
import { stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { inBatches } from "@main/lib/in-batches";
import { forEachInSlices, yieldToEventLoop } from "@main/lib/time-slice";
import { dbService } from "@main/services/db";
import { hashService } from "@main/services/hash";
import type { ImageLiteRow } from "@main/services/ingest";
import { logWarn } from "@main/services/logger";
import { runWorkerPool, type TaskContext } from "@main/services/task";
import { errorMessage } from "@shared/errors";
import { fileStampStore } from "./repository";

const HASH_WORKERS = 4;
const LOOKUPS_AT_ONCE = 100;

export interface FoundFile {
  relPath: string;
  sizeBytes: number;
  /** Null when the file cannot be read. */
  hash: string | null;
}

/** In the order of the paths. A file that has gone since its folder was listed is left out. */
export async function readFiles(root: string, relPaths: string[], ctx: TaskContext): Promise<FoundFile[]> {
  let done = 0;
  const files = await runWorkerPool(HASH_WORKERS, relPaths, async (relPath) => {
    ctx.throwIfCancelled();
    const file = await readFile(root, relPath);
    ctx.progress(++done, relPaths.length, "读取图片…");
    return file;
  });
  return files.filter((file) => file != null);
}

/** The present ones whose file may hold another picture by now: its size or its time is not what it was. */
export async function findDoubtful(
  root: string,
  records: ImageLiteRow[],
  present: ImageLiteRow[],
  ctx: TaskContext,
): Promise<ImageLiteRow[]> {
  const sizesInFolder = new Map<string, number>();
  const sizeKey = ({ file_path, size_bytes }: ImageLiteRow) => `${dirname(file_path)}/${size_bytes}`;
  await forEachInSlices(records, (record) => {
    const key = sizeKey(record);
    sizesInFolder.set(key, (sizesInFolder.get(key) ?? 0) + 1);
  });

  /**
   * A file that was never read is known by its size, if no other design in its folder has the same. To read
   * them all would fetch a whole library out of the cloud.
   */
  function isKnown(record: ImageLiteRow, stats: Stats): boolean {
    const hash = fileStampStore.findHash(record.file_path, stats);
    if (hash !== undefined) return hash === record.file_hash;
    const isTelling = stats.size === record.size_bytes && sizesInFolder.get(sizeKey(record)) === 1;
    if (isTelling) fileStampStore.save(record.file_path, stats, record.file_hash);
    return isTelling;
  }

  const doubtful: ImageLiteRow[] = [];
  let done = 0;
  for (const batch of inBatches(present, LOOKUPS_AT_ONCE)) {
    ctx.throwIfCancelled();
    const found = await Promise.all(
      batch.map(async (record) => ({ record, stats: await statsOf(root, record.file_path) })),
    );
    dbService.transaction(() => {
      for (const { record, stats } of found) if (stats && !isKnown(record, stats)) doubtful.push(record);
    });
    done += batch.length;
    ctx.progress(done, present.length, "核对文件大小与时间…");
    await yieldToEventLoop();
  }
  return doubtful;
}

/** Null when there is no file. One that was read before is read again only when it has changed. */
export async function readFile(root: string, relPath: string): Promise<FoundFile | null> {
  const stats = await statsOf(root, relPath);
  if (!stats) return null;
  const hash = fileStampStore.findHash(relPath, stats) ?? (await hashOf(root, relPath));
  if (hash) fileStampStore.save(relPath, stats, hash);
  return { relPath, sizeBytes: stats.size, hash };
}

async function hashOf(root: string, relPath: string): Promise<string | null> {
  try {
    return await hashService.sha256(join(root, relPath));
  } catch (error) {
    logWarn("MAIN", `[sync] 哈希失败 ${relPath}: ${errorMessage(error)}`);
    return null;
  }
}

function statsOf(root: string, relPath: string): Promise<Stats | null> {
  return stat(join(root, relPath)).catch(() => null);
}
