// The SQL behind the database service's snapshot operations. The service frames the transactions.

import { collectInSlices, forEachInSlices } from "@main/lib/time-slice";
import {
  type DbSnapshotTable,
  SNAPSHOT_TABLE_NAMES,
  type SnapshotRows,
  type SnapshotTableName,
} from "@shared/api";
import Database from "better-sqlite3";
import type { Connection } from "./connection";
import { validateSnapshotFilePaths, validateSnapshotTables } from "./snapshot-guard";

export type SnapshotTablePayload = DbSnapshotTable;
export type SnapshotExport = Record<SnapshotTableName, DbSnapshotTable["rows"]>;

/** The row ids of stored rows, by table. */
export type RowIds = Record<SnapshotTableName, number[]>;

/** What turns the stored rows into other ones. */
export interface SnapshotChanges {
  missing: SnapshotTablePayload[];
  outdated: RowIds;
}

type Row = DbSnapshotTable["rows"][number];

const PAGE_SIZE = 1000;

/** A connection of its own keeps one state of the tables in view while the application's goes on writing. */
export async function readSnapshotRows<T>(
  databasePath: string,
  use: (tables: SnapshotRows) => Promise<T>,
): Promise<T> {
  const reader = new Database(databasePath, { readonly: true });
  try {
    reader.exec("BEGIN");
    const rowsOf = function* (table: string) {
      yield* reader.prepare<[], Row>(`SELECT * FROM ${table}`).iterate();
    };
    return await use(Object.fromEntries(SNAPSHOT_TABLE_NAMES.map((table) => [table, rowsOf(table)])));
  } finally {
    reader.close();
  }
}

export async function collectSnapshotRows(tables: SnapshotRows): Promise<SnapshotExport> {
  const entries = [];
  for (const table of SNAPSHOT_TABLE_NAMES) entries.push([table, await collectInSlices(tables[table] ?? [])]);
  return Object.fromEntries(entries);
}

export async function assertRestorable(
  connection: Connection,
  tables: readonly SnapshotTablePayload[],
): Promise<void> {
  const firstFault = connection.prepare<[string], string>("SELECT * FROM pragma_quick_check(?)").pluck();
  for (const { table, rows } of tables) {
    const fault = firstFault.get(table);
    if (fault !== "ok") throw new Error(`表 ${table} 已损坏：${fault}`);
    await forEachInSlices(rows, (row) => {
      validateSnapshotFilePaths([{ table, rows: [row] }]);
      if (!Object.values(row).every(survivesJson)) throw new Error(`表 ${table} 含无法备份的值`);
    });
  }
}

export async function findSnapshotChanges(
  connection: Connection,
  tables: readonly SnapshotTablePayload[],
): Promise<SnapshotChanges> {
  validateSnapshotTables(tables, snapshotColumnAllowlist(connection));
  const changes: SnapshotChanges = { missing: [], outdated: {} as RowIds };
  for (const table of SNAPSHOT_TABLE_NAMES) {
    const wanted = new Map<string, Row>();
    for (const { rows } of tables.filter((payload) => payload.table.toLowerCase() === table)) {
      await forEachInSlices(rows, (row) => wanted.set(JSON.stringify(row), row));
    }

    const outdated: number[] = [];
    await forEachInSlices(readWithRowIds(connection, table), ({ rowId, ...row }) => {
      if (!wanted.delete(JSON.stringify(row))) outdated.push(rowId);
    });
    changes.outdated[table] = outdated;
    changes.missing.push({ table, rows: [...wanted.values()] });
  }
  return changes;
}

export function deleteSnapshotRows(connection: Connection, only?: RowIds): void {
  for (const table of SNAPSHOT_TABLE_NAMES) {
    if (!only) connection.prepare(`DELETE FROM ${table}`).run();
    else {
      connection
        .prepare(`DELETE FROM ${table} WHERE rowid IN (SELECT value FROM json_each(?))`)
        .run(JSON.stringify(only[table]));
    }
  }
}

/** Tests the whole input before it writes the first row. */
export function insertSnapshotRows(connection: Connection, tables: readonly SnapshotTablePayload[]): void {
  validateSnapshotTables(tables, snapshotColumnAllowlist(connection));
  validateSnapshotFilePaths(tables);

  for (const { table, rows } of tables) {
    const [firstRow] = rows;
    if (!firstRow) continue;
    const columns = Object.keys(firstRow);
    const insert = connection.prepare(
      `INSERT INTO ${table} (${columns.join(", ")}) VALUES (${columns.map(() => "?").join(", ")})`,
    );
    // One list, not spread: the binding would unpack a value that is itself a list or a record.
    for (const row of rows) insert.run(columns.map((column) => row[column] ?? null));
  }
}

function* readWithRowIds(
  connection: Connection,
  table: SnapshotTableName,
): Iterable<Row & { rowId: number }> {
  const readPage = connection.prepare<[number], Row & { rowId: number }>(
    `SELECT rowid AS rowId, * FROM ${table} ORDER BY 1 LIMIT ${PAGE_SIZE} OFFSET ?`,
  );
  for (let offset = 0; ; offset += PAGE_SIZE) {
    const page = readPage.all(offset);
    if (page.length === 0) return;
    yield* page;
  }
}

function survivesJson(value: unknown): boolean {
  return value === null || typeof value === "string" || Number.isFinite(value);
}

function snapshotColumnAllowlist(connection: Connection): Record<string, string[]> {
  const columnsOf = connection.prepare<[string], string>("SELECT name FROM pragma_table_info(?)").pluck();
  return Object.fromEntries(SNAPSHOT_TABLE_NAMES.map((table) => [table, columnsOf.all(table)]));
}
