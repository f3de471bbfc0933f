// What a scan mends by itself, because it can be derived from the archived files: vectors and thumbnails.

import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { readFolderIfThere } from "@main/lib/folder";
import { collectInSlices, TimeSlice } from "@main/lib/time-slice";
import { embeddingService } from "@main/services/embedding";
import { type ImageFileRow, type ImageLiteRow, ingestRepository } from "@main/services/ingest";
import { joinStoredPath, libraryService, resolveLibraryFile } from "@main/services/library";
import { logInfo, logWarn } from "@main/services/logger";
import { runWorkerPool, type TaskContext } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { errorMessage, isDiskFull } from "@shared/errors";
import type { SyncReport } from "@shared/types";

const RECORDS_PER_REPORT = 20;
const THUMBNAIL_WORKERS = 4;

/** Computes the pending vectors, except of the images in `away`, whose paths may hold other pictures. */
export async function backfillVectors(
  root: string,
  away: ReadonlySet<number>,
  ctx: TaskContext,
): Promise<Pick<SyncReport, "vectorBackfilled" | "vectorFailure">> {
  const outcome = { vectorBackfilled: 0, vectorFailure: null as string | null };
  if (!embeddingService.getCapability().available) return outcome;
  const pending = await collectInSlices(ingestRepository.listPendingVectorImages());
  if (pending.length === 0) return outcome;

  ctx.progress(0, pending.length, "检查识别服务…");
  outcome.vectorFailure = await findModelFailure();
  const slice = new TimeSlice();
  for (const [index, { id, name, file_path }] of pending.entries()) {
    if (outcome.vectorFailure) break;
    await slice.yieldIfSpent();
    ctx.throwIfCancelled();
    ctx.progress(index + 1, pending.length, `识别图片 ${index + 1}/${pending.length}…`);
    const file = away.has(id) ? null : existingFile(root, file_path);
    if (file === null) continue;
    try {
      ingestRepository.saveVector(id, await embeddingService.embedFile(file));
      outcome.vectorBackfilled++;
    } catch (error) {
      logWarn("MAIN", `[sync] 补向量化失败 ${name}: ${errorMessage(error)}`);
      // A cloud would be paid for each vector that is then lost.
      outcome.vectorFailure = isDiskFull(error) ? errorMessage(error) : await findModelFailure();
    }
  }
  logInfo("MAIN", `[sync] 盘点补向量化完成 ${outcome.vectorBackfilled}/${pending.length}`);
  return outcome;
}

/** A dead cloud takes minutes to fail, which nobody should wait for with each picture. */
async function findModelFailure(): Promise<string | null> {
  try {
    await embeddingService.assertModelWorks();
    return null;
  } catch (error) {
    return errorMessage(error);
  }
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

/** Null for a record whose store or category is unknown. */
export function thumbnailLocator(root: string): (record: ImageFileRow) => string | null {
  const { stores, categories } = ingestRepository.listEntityCodes();
  const storeCodes = new Map(stores.map(({ id, code }) => [id, code]));
  const categoryCodes = new Map(categories.map(({ id, code }) => [id, code]));
  return ({ store_id, category_id, name }) => {
    const [storeCode, categoryCode] = [storeCodes.get(store_id), categoryCodes.get(category_id)];
    return storeCode && categoryCode ? thumbnailService.thumbPath(root, storeCode, categoryCode, name) : null;
  };
}

/**
 * For a record whose picture comes back to it. A database from a backup does not know what has replaced that since,
 * and is still in the thumbnail.
 */
export async function renewThumbnailOf(record: ImageFileRow, relPath: string): Promise<void> {
  const root = libraryService.root();
  try {
    const thumbnail = thumbnailLocator(root)(record);
    if (thumbnail) await thumbnailService.renew(joinStoredPath(root, relPath), thumbnail);
  } catch (error) {
    logWarn("MAIN", `[sync] 缩略图更新失败 ${record.name}: ${errorMessage(error)}`);
  }
}

class ThumbnailRepair {
  count = 0;
  private readonly thumbnailOf: (record: ImageLiteRow) => string | null;
  /** Each folder is listed once: asking for 100,000 files one by one takes minutes on a network drive. */
  private readonly listings = new Map<string, ReturnType<typeof readFilenames>>();

  constructor(private readonly root: string) {
    this.thumbnailOf = thumbnailLocator(root);
  }

  async check(record: ImageLiteRow): Promise<void> {
    const thumbnail = this.thumbnailOf(record);
    if (!thumbnail) return;
    const filenames = await this.listingOf(dirname(thumbnail));
    if (!filenames) return;
    const isThere = filenames.has(basename(thumbnail)) || (await this.generate(record, thumbnail));

    const legacy = thumbnailService.legacyThumbPath(thumbnail);
    if (isThere && legacy && filenames.has(basename(legacy))) await rm(legacy).catch(() => {});
  }

  private listingOf(folder: string): ReturnType<typeof readFilenames> {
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

/** Null when the folder cannot be read: then nobody knows which thumbnails are missing. */
async function readFilenames(folder: string): Promise<Set<string> | null> {
  try {
    return new Set((await readFolderIfThere(folder)).files);
  } catch (error) {
    logWarn("MAIN", `[sync] 缩略图未检查: ${errorMessage(error)}`);
    return null;
  }
}

function existingFile(root: string, relPath: string): string | null {
  const path = resolveLibraryFile(root, relPath);
  return path !== null && existsSync(path) ? path : null;
}
