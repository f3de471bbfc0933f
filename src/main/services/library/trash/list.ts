import { join } from "node:path";
import { forEachInSlices, TimeSlice } from "@main/lib/time-slice";
import type { TrashEntry, TrashKind, TrashListQuery, TrashListResult } from "@shared/types";
import { entryId, readBuckets, statusOf } from "./entries";
import { isSidecar, readSidecar } from "./sidecar";

const DEFAULT_LIMIT = 200;
const MAX_LIMIT = 500;

const compareText = new Intl.Collator().compare;

interface TrashedFile extends Omit<TrashEntry, "mtime" | "originalRelPath"> {
  path: string;
  mtimeMs: number;
}

export async function listTrash(root: string, query: TrashListQuery = {}): Promise<TrashListResult> {
  const offset = Math.max(0, Math.trunc(Number(query.offset)) || 0);
  const limit = Math.min(Math.max(1, Number(query.limit) || DEFAULT_LIMIT), MAX_LIMIT);
  const files = await readTrashedFiles(root, query.kind);
  files.sort((a, b) => b.mtimeMs - a.mtimeMs || compareText(a.id, b.id));

  const entries: TrashEntry[] = [];
  await forEachInSlices(files.slice(offset, offset + limit), ({ path, mtimeMs, ...file }) => {
    const { originalRelPath } = readSidecar(path);
    entries.push({ ...file, mtime: new Date(mtimeMs).toISOString(), originalRelPath });
  });
  return {
    entries,
    total: files.length,
    totalBytes: files.reduce((sum, file) => sum + file.sizeBytes, 0),
    hasMore: offset + entries.length < files.length,
  };
}

async function readTrashedFiles(root: string, kind: TrashKind | undefined): Promise<TrashedFile[]> {
  const files: TrashedFile[] = [];
  const slice = new TimeSlice();
  for (const { path: bucketDir, filenames, ...bucket } of await readBuckets(root)) {
    if (kind && bucket.kind !== kind) continue;
    for (const filename of filenames) {
      await slice.yieldIfSpent();
      const path = join(bucketDir, filename);
      const stats = !isSidecar(filename) && statusOf(path);
      if (!stats) continue;
      const id = entryId(bucket.bucket, filename);
      files.push({ id, ...bucket, filename, path, sizeBytes: stats.size, mtimeMs: stats.mtime.getTime() });
    }
  }
  return files;
}
