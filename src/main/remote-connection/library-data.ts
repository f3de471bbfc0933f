// What a host's snapshot and a partner's backup both carry, and the one way in which it enters the database.

import { connectionState } from "@main/services/connection-state";
import { dbService, type SnapshotTablePayload } from "@main/services/db";
import { settingsService } from "@main/services/settings";
import { type ImageVector, vectorStore } from "@main/services/vector";
import type { VectorSnapshotItem } from "@shared/api";
import { SETTING_KEYS } from "@shared/constants";

export interface LibraryData {
  tables: SnapshotTablePayload[];
  vectors: ImageVector[];
}

export const EMPTY_LIBRARY: LibraryData = { tables: [], vectors: [] };

export const HOST_COPY = "host-copy";

/**
 * What the tables hold: `HOST_COPY`, or the id of a backup that has nothing which they lack, or "" for neither.
 * It is written in the same transaction as they are, so no kill can make it lie; the files beside the
 * database cannot promise that.
 */
export function tablesHold(): string {
  return settingsService.get(SETTING_KEYS.libraryTablesHold) ?? "";
}

export function setTablesHold(content: string): void {
  settingsService.set(SETTING_KEYS.libraryTablesHold, content);
}

/** For the start-up, so that no later step takes a copy from the last run for this machine's library. */
export function recallHostCopy(): void {
  connectionState.snapshotActive = tablesHold() === HOST_COPY;
}

/**
 * Replaces rows and vectors, or changes nothing; `alongside` is part of the transaction. The caller keeps
 * other writes away.
 */
export async function replaceLibrary(
  data: LibraryData,
  content: string,
  alongside = () => {},
): Promise<void> {
  // A refresh follows each of the host's tasks, and rewriting a large library holds the thread for seconds.
  const isRefresh = content === HOST_COPY && tablesHold() === HOST_COPY && data.tables.length > 0;
  const changes = isRefresh ? await dbService.findSnapshotChanges(data.tables) : undefined;
  const writeVectors = await vectorStore.planReplacement(data.vectors);
  const writeTheRest = () => {
    writeVectors();
    setTablesHold(content);
    alongside();
  };
  dbService.replaceSnapshotData(changes?.missing ?? data.tables, writeTheRest, changes?.outdated);
  recallHostCopy();
}

export function decodeVector({ imageId, embedding }: VectorSnapshotItem): ImageVector {
  // Copied, because a small Buffer lies somewhere in a pool that it would keep alive.
  const { buffer, length } = new Uint8Array(Buffer.from(embedding, "base64"));
  return { imageId, vec: new Float32Array(buffer, 0, Math.floor(length / Float32Array.BYTES_PER_ELEMENT)) };
}
