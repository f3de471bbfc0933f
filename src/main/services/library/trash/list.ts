/*
 * Reads one page of the trash, newest day first, with totals over the whole selection. The files
 * of the chosen buckets are sized first, since the totals need them all; then the buckets that the
 * page touches are turned into sorted entries and cut to fit. Two maps keep statuses and sidecars
 * between calls, so paging has to begin at offset 0, which empties them.
 */
import type { Stats } from "node:fs";
import { join } from "node:path";
import { forEachInSlices, TimeSlice } from "@main/lib/time-slice";
import type { TrashEntry, TrashKind, TrashListQuery, TrashListResult } from "@shared/types";
import type { Bucket } from "./buckets";
import { entryId, readBuckets, statusOf } from "./entries";
import { isSidecar, readSidecar, type Sidecar } from "./sidecar";

const DEFAULT_LIMIT = 200;
const MAX_LIMIT = 500;

const compareText = new Intl.Collator().compare;

interface ListedFile {
  bucket: Bucket;
  filename: string;
  path: string;
  status: Stats;
}

/** By path, what the first page has read: for each of the following ones it would take as long again. */
const statuses = new Map<string, Stats>();
const sidecars = new Map<string, Sidecar>();

export async function listTrash(root: string, query: TrashListQuery = {}): Promise<TrashListResult> {
  const offset = Math.max(0, Math.trunc(Number(query.offset)) || 0);
  // Zero or a missing limit gives 200, -3 gives 1 and 9000 gives 500.
  const limit = Math.min(Math.max(1, Number(query.limit) || DEFAULT_LIMIT), MAX_LIMIT);
  if (offset === 0) for (const known of [statuses, sidecars]) known.clear();
  const buckets = await listBuckets(root, query.kind);

  const entries: TrashEntry[] = [];
  let before = 0;
  for (const files of buckets) {
    // The page in this bucket's own counting. With offset 200, limit 200 and buckets of 150, 300
    // and 80 files, the first would start at 200 and is skipped, the second gives 50 to 249, and
    // the third ends at -50, which slice would count from the back if it were not skipped.
    const [start, end] = [Math.max(0, offset - before), offset + limit - before];
    before += files.length;
    // Only the buckets on this page have their sidecars read, which tell the order within a day.
    if (start < files.length && end > 0) entries.push(...(await inOrderOfDeletion(files)).slice(start, end));
  }

  const files = buckets.flat();
  return {
    entries,
    total: files.length,
    totalBytes: files.reduce((sum, { status }) => sum + status.size, 0),
    hasMore: offset + entries.length < files.length,
  };
}

/** The newest day first; the undated buckets of older versions come last. */
async function listBuckets(root: string, kind: TrashKind | undefined): Promise<ListedFile[][]> {
  // Dates without a leading digit share the lowest key, which the reversed comparison puts last.
  const dayOf = ({ date }: Bucket) => (/^\d/.test(date) ? date : "");
  const buckets = (await readBuckets(root))
    .filter((bucket) => !kind || bucket.kind === kind)
    .sort((a, b) => compareText(dayOf(b), dayOf(a)) || compareText(a.bucket, b.bucket));

  const listed: ListedFile[][] = [];
  const slice = new TimeSlice();
  for (const { path: bucketDir, filenames, ...bucket } of buckets) {
    const files: ListedFile[] = [];
    for (const filename of filenames) {
      // The status calls are synchronous, so this is the loop's only chance to let other work in.
      await slice.yieldIfSpent();
      if (isSidecar(filename)) continue;
      const path = join(bucketDir, filename);
      const status = statuses.get(path) ?? statusOf(path);
      if (!status) continue;
      statuses.set(path, status);
      files.push({ bucket, filename, path, status });
    }
    listed.push(files);
  }
  return listed;
}

/** By the sidecars. A file keeps the time at which the design was drawn. */
async function inOrderOfDeletion(files: ListedFile[]): Promise<TrashEntry[]> {
  const entries: TrashEntry[] = [];
  await forEachInSlices(files, ({ bucket, filename, path, status }) => {
    const sidecar = sidecars.get(path) ?? readSidecar(path);
    sidecars.set(path, sidecar);
    entries.push({
      id: entryId(bucket.bucket, filename),
      ...bucket,
      filename,
      sizeBytes: status.size,
      mtime: status.mtime.toISOString(),
      trashedAt: sidecar.trashedAt,
      originalRelPath: sidecar.originalRelPath,
    });
  });
  const timeOf = ({ trashedAt, mtime }: TrashEntry) => Date.parse(trashedAt ?? mtime);
  // Equal times need a fixed second key: a bucket is sorted anew for each page, and a changed
  // order would repeat or drop entries.
  return entries.sort((a, b) => timeOf(b) - timeOf(a) || compareText(a.id, b.id));
}
