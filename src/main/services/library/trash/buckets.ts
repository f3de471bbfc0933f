import { readdirSync, rmdirSync, unlinkSync } from "node:fs";
import { join } from "node:path";
import { isSystemFileName } from "@main/lib/folder";
import type { TrashKind } from "@shared/types";

export const TRASH_ROOT = "_trash";

export interface Bucket {
  bucket: string;
  kind: TrashKind;
  /** As it is shown. */
  date: string;
}

/** By the local date, since users look for a file by the day on which they removed it. */
export function trashBucketName(kind: TrashKind, at = new Date()): string {
  return `${kind}-${at.getFullYear() * 10_000 + (at.getMonth() + 1) * 100 + at.getDate()}`;
}

/** Older versions named a bucket after its import batch instead of its day. */
export function parseBucket(name: string): Bucket | null {
  const [, kind, suffix = ""] = /^(delete|replace)-([\w-]+)$/.exec(name) ?? [];
  if (kind !== "delete" && kind !== "replace") return null;
  const day = /^(\d{4})(\d\d)(\d\d)$/.exec(suffix);
  return { bucket: name, kind, date: day ? day.slice(1).join("-") : "历史批次" };
}

/** Also when the system's file window has left its own files in it. */
export function removeSpentBucket(bucketDir: string): void {
  const names = readdirSync(bucketDir);
  if (!names.every(isSystemFileName)) return;
  for (const name of names) unlinkSync(join(bucketDir, name));
  removeBucketIfEmpty(bucketDir);
}

export function removeBucketIfEmpty(bucketDir: string): void {
  try {
    rmdirSync(bucketDir);
  } catch {
    // It still holds something.
  }
}
