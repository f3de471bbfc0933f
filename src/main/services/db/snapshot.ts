// The SQL behind the database service's snapshot operations. The service frames the transactions.

import { collectInSlices, forEachInSlices } from "@main/lib/time-slice";
import { type DbSnapshotTable, SNAPSHOT_TABLE_NAMES, type SnapshotTableName } from "@shared/api";
import Database from "better-sqlite3";
import type { Connection } from "./connection";
import { validateSnapshotFilePaths, validateSnapshotTables } from "./snapshot-guard";

export type SnapshotTablePayload = DbSnapshotTable;
export type SnapshotExport = Record<SnapshotTableName, DbSnapshotTable["rows"]>;

type Row = DbSnapshotTable["rows"][number];

/** A connection of its own keeps one state of the tables in view while the application's goes on writing. */
export async function readSnapshotRows(databasePath: string): Promise<SnapshotExport> {
  const reader = new Database(databasePath, { readonly: true });
  try {
    reader.exec("BEGIN");
    const entries = [];
    for (const table of SNAPSHOT_TABLE_NAMES) {
      const rows = reader.prepare<[], Row>(`SELECT * FROM ${table}`).iterate();
      entries.push([table, await collectInSlices(rows)]);
    }
    return Object.fromEntries(entries);
  } finally {
    reader.close();
  }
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

export function deleteSnapshotRows(connection: Connection): void {
  for (const table of SNAPSHOT_TABLE_NAMES) connection.prepare(`DELETE FROM ${table}`).run();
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

function survivesJson(value: unknown): boolean {
  return value === null || typeof value === "string" || Number.isFinite(value);
}

function snapshotColumnAllowlist(connection: Connection): Record<string, string[]> {
  const columnsOf = connection.prepare<[string], string>("SELECT name FROM pragma_table_info(?)").pluck();
  return Object.fromEntries(SNAPSHOT_TABLE_NAMES.map((table) => [table, columnsOf.all(table)]));
}
