// The file in which a partner's own library waits. Both ways it is a stream: a large library makes a text
// longer than any string.

import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { open, writeFile } from "node:fs/promises";
import { buffer } from "node:stream/consumers";
import { parseInPieces, stringifyInPieces } from "@main/lib/json-stream";
import { forEachInSlices } from "@main/lib/time-slice";
import type { SnapshotExport } from "@main/services/db";
import type { ExportedVector, ImageVector } from "@main/services/vector";
import type { VectorSnapshotItem } from "@shared/api";
import { isRecord } from "@shared/is-record";
import { decodeVector, type LibraryData } from "./library-data";

interface LocalBackup {
  version: 1;
  savedAt: string;
  tables: SnapshotExport;
  vectors: Iterable<VectorSnapshotItem>;
}

/** Enough to hold the time of writing. */
const ID_BYTES = 256;

/** Completes when the content is on the disk itself, and not only in the system's cache. */
export function writeBackupFile(path: string, tables: SnapshotExport, vectors: Iterable<ExportedVector>) {
  const backup: LocalBackup = {
    version: 1,
    savedAt: new Date().toISOString(),
    tables,
    vectors: encode(vectors),
  };
  return writeFile(path, stringifyInPieces(backup), { flush: true });
}

export async function readBackupFile(path: string): Promise<LibraryData> {
  const text = createReadStream(path, { encoding: "utf8", highWaterMark: 256 * 1024 });
  const backup = await parseInPieces(text).catch((error) => {
    throw error instanceof SyntaxError ? new Error(`备份文件已损坏：${error.message}`) : error;
  });
  if (!isLocalBackup(backup)) throw new Error("备份文件的内容不完整");

  const vectors: ImageVector[] = [];
  await forEachInSlices(backup.vectors, (item) => vectors.push(decodeVector(item)));
  return { tables: tablePayloads(backup.tables), vectors };
}

export function tablePayloads(tables: SnapshotExport): LibraryData["tables"] {
  return Object.entries(tables).map(([table, rows]) => ({ table, rows }));
}

/** Tells one backup from another, also after the user-data folder has been moved or copied. */
export async function backupIdOf(path: string): Promise<string> {
  const start = await buffer(createReadStream(path, { end: ID_BYTES - 1 }));
  return createHash("sha256").update(start).digest("hex");
}

/** Makes a rename in the folder survive a power cut. Windows cannot flush a folder, and journals it instead. */
export async function flushFolder(path: string): Promise<void> {
  const folder = await open(path).catch(() => null);
  await folder?.sync().catch(() => {});
  await folder?.close();
}

function* encode(vectors: Iterable<ExportedVector>): Iterable<VectorSnapshotItem> {
  for (const { imageId, embedding } of vectors) yield { imageId, embedding: embedding.toString("base64") };
}

/** The rows themselves are tested when they are imported. */
function isLocalBackup(value: unknown): value is LocalBackup {
  return isRecord(value) && isRecord(value.tables) && Array.isArray(value.vectors);
}
