// For unit tests of a machine that joins a host.

import { readdirSync } from "node:fs";
import { registerRemoteIpc, stopRemoteHealthCheck } from "@main/remote-connection";
import { encodeSnapshot } from "@main/server-host/encode-snapshot";
import { connectionState } from "@main/services/connection-state";
import { dbService } from "@main/services/db";
import { closeLibrary } from "@main/services/library";
import type { ServerAppDeps } from "@server/index";
import { SNAPSHOT_TABLE_NAMES } from "@shared/api";
import { afterTest } from "./cleanup";
import { openTestDb, rowsOf, type TestRows } from "./db";
import { testShell } from "./shell";
import { randomVector } from "./vectors";

/** Opens the database with the rows, and registers the "remote:" channels. */
export function usePartner(rows?: TestRows): void {
  openTestDb(rows);
  registerRemoteIpc();
  afterTest(async () => {
    forgetConnectionState();
    await closeLibrary();
  });
}

/** What the end of the process does. */
export function forgetConnectionState(): void {
  stopRemoteHealthCheck();
  Object.assign(connectionState, {
    current: null,
    disconnected: false,
    lastError: null,
    snapshotActive: false,
    libraryOpenOn: null,
  });
}

/** Every row that a connection must give back, vectors and labels included. */
export function wholeLibrary(db = dbService) {
  const tables = [
    ...SNAPSHOT_TABLE_NAMES,
    "vec_embeddings",
    "labels",
    "image_labels",
    "label_negative_examples",
  ];
  // As text, because comparing buffers deeply is slow.
  return Object.fromEntries(
    tables.map((table) => [table, rowsOf(db, table).map((row) => JSON.stringify(row))]),
  );
}

/** The backup, its temporary file and the marker, as far as they exist. */
export function backupFiles(userDataDir = testShell().info.userDataDir): string[] {
  return readdirSync(userDataDir).filter((name) => name.startsWith("local-data-"));
}

let generation = 0;

/** A host's library of one store with this name, and with a vector for each of the ids. Another one is a change. */
export function hostLibrary(storeName: string, vectorIds = [1, 9], vec = randomVector(99)) {
  const ownGeneration = ++generation;
  const items = vectorIds.map((imageId) => ({ imageId, embedding: Buffer.from(vec.buffer) }));
  return {
    exportDbSnapshot: () => encodeSnapshot({ stores: [{ id: 1, name: storeName, code: "H" }] }),
    exportVectorPage: (offset, limit) => ({
      items: items.slice(offset, offset + limit),
      total: items.length,
    }),
    getDataGeneration: () => ownGeneration,
  } satisfies Partial<ServerAppDeps>;
}
