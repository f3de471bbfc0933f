import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { SnapshotRows } from "@shared/api";
import { AppError } from "@shared/errors";
import type Database from "better-sqlite3";
import { startCheckpoints } from "./checkpoints";
import { Connection } from "./connection";
import { disclaimLog } from "./log-owner";
import { openDatabase } from "./open-database";
import {
  assertRestorable,
  collectSnapshotRows,
  deleteSnapshotRows,
  findSnapshotChanges,
  insertSnapshotRows,
  type RowIds,
  readSnapshotRows,
  type SnapshotChanges,
  type SnapshotExport,
  type SnapshotTablePayload,
} from "./snapshot";

export const DB_FILE_NAME = "gravomi.db";

const EXCHANGE_CACHE_KIB = 256 * 1024;

interface OpenDatabase {
  database: Database.Database;
  connection: Connection;
  /** Made once: the binding builds four wrappers for every function that it is given. */
  transact: (fn: () => unknown) => unknown;
  stopCheckpoints: () => void;
}

/** Owns the application's one SQLite connection. Every write is synchronous. */
export class DbService {
  private opened: OpenDatabase | undefined;
  private filePath = "";

  init(userDataDir: string): void {
    this.close();
    mkdirSync(userDataDir, { recursive: true });
    this.filePath = join(userDataDir, DB_FILE_NAME);
    const database = openDatabase(this.filePath);
    this.opened = {
      database,
      connection: new Connection(database),
      transact: database.transaction((fn: () => unknown) => fn()),
      stopCheckpoints: startCheckpoints(database),
    };
  }

  /** For repositories and stores only. Each `init` makes a new one: ask for it at every use. */
  get connection(): Connection {
    return this.requireOpen().connection;
  }

  get path(): string {
    return this.filePath;
  }

  /** Runs `fn`, which must not await, in a transaction; inside another one it becomes a savepoint. */
  transaction<T>(fn: () => T): T {
    return this.requireOpen().transact(fn) as T;
  }

  vectorDimension(): number | undefined {
    try {
      const definition = this.connection
        .prepare<[], string>("SELECT sql FROM sqlite_schema WHERE type = 'table' AND name = 'vec_embeddings'")
        .pluck()
        .get();
      const dimension = definition?.match(/float\[(\d+)\]/i)?.[1];
      return dimension === undefined ? undefined : Number(dimension);
    } catch {
      return undefined;
    }
  }

  /** The snapshot tables as they are at the call, however long the reading takes and whatever is written. */
  exportSnapshot(): Promise<SnapshotExport> {
    return this.readSnapshot(collectSnapshotRows);
  }

  /** `exportSnapshot` without keeping the rows: `use` reads them as it goes, and is done with them when it ends. */
  readSnapshot<T>(use: (tables: SnapshotRows) => Promise<T>): Promise<T> {
    return readSnapshotRows(this.requireOpen().database.name, use);
  }

  /** Fails unless `replaceSnapshotData` could put this export of the tables back after a trip through JSON. */
  assertRestorable(tables: readonly SnapshotTablePayload[]): Promise<void> {
    return assertRestorable(this.connection, tables);
  }

  /** Compares in slices, so nothing may write the tables until the changes have been made. */
  findSnapshotChanges(tables: readonly SnapshotTablePayload[]): Promise<SnapshotChanges> {
    return findSnapshotChanges(this.connection, tables);
  }

  /**
   * Clears the snapshot tables, imports `tables` and runs `alongside` in one transaction: after any failure
   * the library is as it was, never empty. The rows go in as they are, even those of old libraries whose
   * parent is gone. With `outdated`, only those rows are cleared.
   */
  replaceSnapshotData(
    tables: readonly SnapshotTablePayload[],
    alongside: () => void,
    outdated?: RowIds,
  ): void {
    const { connection } = this;
    // Inside a transaction SQLite ignores the switch, and the cascades would run after all.
    if (connection.inTransaction) throw new AppError("E_STATE", "不能在事务中清空快照数据");
    const usualSync = connection.pragma("synchronous", { simple: true });
    const usualCache = connection.pragma("cache_size", { simple: true });
    // A partner's own labels must outlive its images, to fit them again when its backup comes back.
    connection.pragma("foreign_keys = OFF");
    // The backup is deleted right after its import, which therefore has to survive a power cut.
    connection.pragma("synchronous = FULL");
    // In the usual cache the blocks of vectors go to the disk half filled, which takes twice as long.
    connection.pragma(`cache_size = -${EXCHANGE_CACHE_KIB}`);
    try {
      this.transaction(() => {
        deleteSnapshotRows(connection, outdated);
        insertSnapshotRows(connection, tables);
        alongside();
      });
    } finally {
      connection.pragma("foreign_keys = ON");
      connection.pragma(`synchronous = ${usualSync}`);
      connection.pragma(`cache_size = ${usualCache}`);
    }
  }

  /**
   * SQLite leaves replaced values readable in free space and in its log. This rewrites the whole file
   * without them, which takes seconds on a large library and cannot be done inside a transaction.
   */
  eraseDeletedContent(): void {
    const { connection } = this;
    const mappedBytes = connection.pragma("mmap_size", { simple: true });
    // Windows cannot shorten a mapped file, which would leave the old pages at its end.
    connection.pragma("mmap_size = 0");
    try {
      connection.exec("VACUUM");
      connection.pragma("wal_checkpoint(TRUNCATE)");
    } finally {
      connection.pragma(`mmap_size = ${mappedBytes}`);
    }
  }

  /** Comes before the closing: SQLite tidies up only when nobody else has the file open. */
  async finishReads(): Promise<void> {
    await this.opened?.connection.finishReadsAside();
  }

  close(): void {
    if (!this.opened) return;
    const { database, stopCheckpoints } = this.opened;
    stopCheckpoints();
    this.opened = undefined;
    database.close();
    disclaimLog(database.name);
  }

  private requireOpen(): OpenDatabase {
    if (!this.opened) throw new AppError("E_STATE", "数据库未打开");
    return this.opened;
  }
}

export const dbService = new DbService();
