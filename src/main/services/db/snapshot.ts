// The SQL behind the database service's snapshot operations. The service frames the transactions.

import { type DbSnapshotTable, SNAPSHOT_TABLE_NAMES, type SnapshotTableName } from "@shared/api";
import Database from "better-sqlite3";
import type { Connection } from "./connection";
import { validateSnapshotFilePaths, validateSnapshotTables } from "./snapshot-guard";

export type SnapshotTablePayload = DbSnapshotTable;
export type SnapshotExport = Record<SnapshotTableName, DbSnapshotTable["rows"]>;

export function readSnapshotRows(connection: Connection): SnapshotExport {
  const entries = SNAPSHOT_TABLE_NAMES.map((table) => [
    table,
    connection.prepare(`SELECT * FROM ${table}`).all(),
  ]);
  return Object.fromEntries(entries);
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

/** Makes up for the enforcement that was off while the rows went in, and fails as that would have. */
export function checkSnapshotReferences(connection: Connection): void {
  const firstViolation = connection.prepare("SELECT 1 FROM pragma_foreign_key_check(?) LIMIT 1");
  if (SNAPSHOT_TABLE_NAMES.some((table) => firstViolation.get(table))) {
    throw new Database.SqliteError("FOREIGN KEY constraint failed", "SQLITE_CONSTRAINT_FOREIGNKEY");
  }
}

function snapshotColumnAllowlist(connection: Connection): Record<string, string[]> {
  const columnsOf = connection.prepare<[string], string>("SELECT name FROM pragma_table_info(?)").pluck();
  return Object.fromEntries(SNAPSHOT_TABLE_NAMES.map((table) => [table, columnsOf.all(table)]));
}
