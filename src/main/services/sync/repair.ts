// What a scan mends by itself, because it can be derived from the archived files: vectors and thumbnails.

import { existsSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { collectInSlices, forEachInSlices, TimeSlice } from "@main/lib/time-slice";
import { embeddingService } from "@main/services/embedding";
import { type ImageLiteRow, ingestRepository } from "@main/services/ingest";
import { resolveLibraryFile } from "@main/services/library";
import { logInfo, logWarn } from "@main/services/logger";
import { runWorkerPool, type TaskContext } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { errorMessage } from "@shared/errors";

const RECORDS_PER_REPORT = 20;
const THUMBNAIL_WORKERS = 4;

/** Returns how many pending vectors were stored. */
export async function backfillVectors(root: string, ctx: TaskContext): Promise<number> {
  if (!embeddingService.getCapability().available) return 0;
  const pending = await collectInSlices(ingestRepository.listPendingVectorImages());
  if (pending.length === 0) return 0;

  let stored = 0;
  const slice = new TimeSlice();
  for (const [index, { id, name, file_path }] of pending.entries()) {
    await slice.yieldIfSpent();
    ctx.throwIfCancelled();
    ctx.progress(index + 1, pending.length, `补向量化 ${index + 1}/${pending.length}…`);
    const file = existingFile(root, file_path);
    if (file === null) continue;
    try {
      ingestRepository.saveVector(id, await embeddingService.embedFile(file));
      stored++;
    } catch (error) {
      logWarn("MAIN", `[sync] 补向量化失败 ${name}: ${errorMessage(error)}`);
    }
  }
  logInfo("MAIN", `[sync] 盘点补向量化完成 ${stored}/${pending.length}`);
  return stored;
}

/** Returns how many missing thumbnails were made. */
export async function repairThumbnails(
  root: string,
  records: ImageLiteRow[],
  ctx: TaskContext,
): Promise<number> {
  const repair = new ThumbnailRepair(root);
  const slice = new TimeSlice();
  for (let start = 0; start < records.length; start += RECORDS_PER_REPORT) {
    const batch = records.slice(start, start + RECORDS_PER_REPORT);
    await runWorkerPool(THUMBNAIL_WORKERS, batch, (record) => {
      ctx.throwIfCancelled();
      return repair.check(record);
    });
    const done = start + batch.length;
    ctx.progress(done, records.length, `检查缩略图 ${done}/${records.length}…`);
    await slice.yieldIfSpent();
  }
  if (repair.count > 0) logInfo("MAIN", `[sync] 缩略图补生成完成 ${repair.count}/${records.length}`);
  return repair.count;
}

class ThumbnailRepair {
  count = 0;
  private readonly storeCodes: Map<number, string>;
  private readonly categoryCodes: Map<number, string>;
  /** Each folder is listed once: asking for 100,000 files one by one takes minutes on a network drive. */
  private readonly listings = new Map<string, Promise<Set<string>>>();

  constructor(private readonly root: string) {
    const { stores, categories } = ingestRepository.listEntityCodes();
    this.storeCodes = new Map(stores.map(({ id, code }) => [id, code]));
    this.categoryCodes = new Map(categories.map(({ id, code }) => [id, code]));
  }

  async check(record: ImageLiteRow): Promise<void> {
    const storeCode = this.storeCodes.get(record.store_id);
    const categoryCode = this.categoryCodes.get(record.category_id);
    if (!storeCode || !categoryCode) return;

    const thumbnail = thumbnailService.thumbPath(this.root, storeCode, categoryCode, record.name);
    const filenames = await this.listingOf(dirname(thumbnail));
    const isThere = filenames.has(basename(thumbnail)) || (await this.generate(record, thumbnail));

    const legacy = thumbnailService.legacyThumbPath(thumbnail);
    if (isThere && legacy && filenames.has(basename(legacy))) await rm(legacy).catch(() => {});
  }

  private listingOf(folder: string): Promise<Set<string>> {
    const listing = this.listings.get(folder) ?? readFilenames(folder);
    this.listings.set(folder, listing);
    return listing;
  }

  private async generate({ name, file_path }: ImageLiteRow, thumbnail: string): Promise<boolean> {
    const file = existingFile(this.root, file_path);
    if (file === null) return false;
    try {
      await thumbnailService.generate(file, thumbnail);
      this.count++;
      return true;
    } catch (error) {
      logWarn("MAIN", `[sync] 缩略图补生成失败 ${name}: ${errorMessage(error)}`);
      return false;
    }
  }
}

async function readFilenames(folder: string): Promise<Set<string>> {
  const filenames = new Set<string>();
  await forEachInSlices(await readdir(folder).catch(() => []), (filename) => filenames.add(filename));
  return filenames;
}

function existingFile(root: string, relPath: string): string | null {
  const path = resolveLibraryFile(root, relPath);
  return path !== null && existsSync(path) ? path : null;
}
