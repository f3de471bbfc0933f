import { basename, dirname, join, parse, resolve } from "node:path";
import { errorMessage } from "@shared/errors";
import { entryAt, inFolder, moveWithoutOverwrite, removeQuietly } from "../move";
import { assertRootIsFolder, modernPath, resolveLibraryFile } from "../paths";
import { parseBucket, removeBucketIfEmpty, TRASH_ROOT } from "./buckets";
import { type TrashMetaInput, trashMetaPath, writeTrashMeta } from "./sidecar";

/** After "failed" the file is, or may be, still at its place: its record must stay. */
type TrashReason = "unsafe" | "outside" | "missing" | "failed";

export type TrashResult =
  | { trashed: true; abs: string; trashPath: string }
  | { trashed: false; reason: TrashReason; abs?: string; error?: string };

/** The only way in which a design leaves the archive. Never throws. */
export function moveLibraryFileToTrash(
  root: string,
  relPath: string,
  bucket: string,
  meta?: TrashMetaInput,
): TrashResult {
  const abs = resolveLibraryFile(root, relPath) ?? undefined;
  try {
    const entry = abs === undefined ? undefined : entryAt(abs);
    // On an unplugged drive the file would pass for missing, and the caller would drop its record. The root is
    // looked at afterwards: a drive that is there now was there when the file was not found.
    assertRootIsFolder(root);
    if (!abs || entry?.isDirectory()) return { trashed: false, reason: "unsafe" };
    if (!entry) return { trashed: false, reason: "missing", abs };

    const bucketDir = resolve(root, TRASH_ROOT, isPlainFolderName(bucket) ? bucket : "misc");
    return { trashed: true, abs, trashPath: moveIntoBucket(abs, bucketDir, meta) };
  } catch (error) {
    return { trashed: false, reason: "failed", abs, error: errorMessage(error) };
  }
}

/** The way back, also for undoing a move. When it fails, as on a taken target, the entry stays whole. */
export function takeOutOfTrash(trashPath: string, target: string): void {
  moveWithoutOverwrite(trashPath, target);
  clearTracesOf(trashPath);
}

/** Removes the sidecar of a file that has left the trash, and its bucket when that was the last one. */
export function clearTracesOf(trashPath: string): void {
  removeQuietly(trashMetaPath(trashPath));
  const folder = dirname(trashPath);
  if (parseBucket(basename(folder))) removeBucketIfEmpty(folder);
}

function isPlainFolderName(name: string): boolean {
  return /^[\w.-]+$/.test(name) && name !== "." && name !== "..";
}

function moveIntoBucket(file: string, bucketDir: string, meta: TrashMetaInput | undefined): string {
  return inFolder(bucketDir, () => {
    const trashPath = uniqueTrashPath(bucketDir, basename(modernPath(meta?.originalRelPath ?? file)));
    // The sidecar goes first: a crash in between then leaves a stray sidecar, not a design without its place.
    if (meta) writeTrashMeta(trashPath, meta);
    try {
      moveWithoutOverwrite(file, trashPath);
    } catch (error) {
      removeQuietly(trashMetaPath(trashPath));
      throw error;
    }
    return trashPath;
  });
}

function uniqueTrashPath(bucketDir: string, filename: string): string {
  const { name: stem, ext } = parse(filename);
  let path = join(bucketDir, filename);
  // A stray sidecar takes the name too, or the newcomer could inherit another design's place and id.
  for (let attempt = 1; entryAt(path) || entryAt(trashMetaPath(path)); attempt++) {
    path = join(bucketDir, `${stem}-${Date.now()}-${attempt}${ext}`);
  }
  return path;
}
