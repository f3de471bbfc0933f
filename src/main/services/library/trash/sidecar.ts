// The file beside a trashed design that tells where it came from. Users can edit it, so it is never trusted.

import { writeFileSync } from "node:fs";
import { readStoredFields } from "@main/lib/stored-json";
import type { TrashKind } from "@shared/types";
import { isSafeLibraryRelPath, splitLibraryPath } from "../paths";
import { TRASH_ROOT } from "./buckets";

const SIDECAR_SUFFIX = ".meta.json";
const VERSION = 1;

export interface TrashMetaInput {
  kind: TrashKind;
  originalRelPath: string;
  /** Purging the file retires this image's orphan placements. */
  imageId?: number;
}

export interface Sidecar {
  originalRelPath: string | null;
  imageId: number | null;
  /** ISO 8601. */
  trashedAt: string | null;
}

export function trashMetaPath(trashPath: string): string {
  return trashPath + SIDECAR_SUFFIX;
}

export function isSidecar(path: string): boolean {
  return path.endsWith(SIDECAR_SUFFIX);
}

export function fileOfSidecar(sidecarPath: string): string {
  return sidecarPath.slice(0, -SIDECAR_SUFFIX.length);
}

export function writeTrashMeta(trashPath: string, { kind, originalRelPath, imageId }: TrashMetaInput): void {
  if (!isPlaceToReturnTo(originalRelPath)) return;
  const sidecar = { version: VERSION, kind, originalRelPath, imageId, trashedAt: new Date().toISOString() };
  try {
    writeFileSync(trashMetaPath(trashPath), JSON.stringify(sidecar));
  } catch {
    // On a full disk the user must still be able to delete. The file can be restored without its sidecar.
  }
}

export function readSidecar(trashPath: string): Sidecar {
  const { version, originalRelPath, imageId, trashedAt } = readStoredFields(trashMetaPath(trashPath));
  if (version !== VERSION) return { originalRelPath: null, imageId: null, trashedAt: null };
  const id = typeof imageId === "string" || typeof imageId === "number" ? Number(imageId) : 0;
  return {
    originalRelPath: isPlaceToReturnTo(originalRelPath) ? originalRelPath : null,
    imageId: Number.isSafeInteger(id) && id > 0 ? id : null,
    trashedAt: typeof trashedAt === "string" && !Number.isNaN(Date.parse(trashedAt)) ? trashedAt : null,
  };
}

function isPlaceToReturnTo(relPath: unknown): relPath is string {
  return isSafeLibraryRelPath(relPath) && splitLibraryPath(relPath)[0] !== TRASH_ROOT;
}
