import { unlinkSync } from "node:fs";
import { win32 } from "node:path";
import { AppError } from "@shared/errors";
import type { TrashPurgeResult } from "@shared/types";
import { entryAt } from "../move";
import { removeSpentBucket } from "./buckets";
import { entryId, forEachEntry, INVALID_ENTRY, readBuckets, requireTrashEntry } from "./entries";
import { clearTracesOf } from "./move";
import { fileOfSidecar, isSidecar, readSidecar } from "./sidecar";

export interface TrashPurgeHooks {
  /** Called once a file whose sidecar names an image is gone. */
  onFilePurged?: (purged: { imageId: number; itemCode: string }) => void;
}

/** The only place where a design is deleted for good. */
export function purgeTrashEntries(
  root: string,
  { ids = [], all }: { ids?: readonly string[]; all?: boolean },
  hooks: TrashPurgeHooks = {},
): Promise<TrashPurgeResult> {
  return all === true ? purgeEverything(root, hooks) : purgeByIds(root, ids, hooks);
}

/** Works from one listing: what is deleted from the gallery while the purge runs stays in the trash. */
async function purgeEverything(root: string, hooks: TrashPurgeHooks): Promise<TrashPurgeResult> {
  const buckets = await readBuckets(root);
  const ids = buckets.flatMap(({ bucket, filenames }) => filenames.map((name) => entryId(bucket, name)));
  const fileIds = ids.filter((id) => !isSidecar(id));

  const result = await purgeByIds(root, fileIds, hooks);
  // What is left of the sidecars either has lost its file earlier, or is refused because its file stayed.
  await purgeByIds(root, ids.filter(isSidecar), hooks);
  for (const { path } of buckets) if (entryAt(path)) removeSpentBucket(path);
  return result;
}

async function purgeByIds(
  root: string,
  ids: readonly string[],
  hooks: TrashPurgeHooks,
): Promise<TrashPurgeResult> {
  const failed = await forEachEntry(ids, (id) => purgeFile(requireTrashEntry(root, id), hooks));
  return { deleted: ids.length - failed.length, failed };
}

function purgeFile(path: string, { onFilePurged }: TrashPurgeHooks): void {
  // As long as a file is there, its sidecar is all that knows its former place and its image.
  if (isSidecar(path) && entryAt(fileOfSidecar(path))) throw new AppError("E_PARAM", INVALID_ENTRY);
  const { imageId, originalRelPath } = readSidecar(path);
  unlinkSync(path);
  clearTracesOf(path);
  if (imageId && originalRelPath) onFilePurged?.({ imageId, itemCode: win32.parse(originalRelPath).name });
}
