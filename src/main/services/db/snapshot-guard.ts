// A snapshot comes from another machine or from a file. Its table and column names end up in SQL text, and
// its image paths later decide which files are moved, so all of them are tested before anything is written.

// Not the library's index: that loads the settings, which need the database service to be loaded already.
import { isSafeLibraryRelPath } from "@main/services/library/path-safety";
import { AppError } from "@shared/errors";
import { isRecord } from "@shared/is-record";

export interface UncheckedPayload {
  table: unknown;
  rows: unknown;
}

/** Only the keys of a table's first row are tested: no others reach the SQL text. Case does not matter. */
export function validateSnapshotTables(
  tables: readonly UncheckedPayload[],
  allowedTablesByColumn: Record<string, readonly string[]>,
): void {
  const allowed = new Map(
    Object.entries(allowedTablesByColumn).map(([table, columns]) => [
      table.toLowerCase(),
      new Set(columns.map((column) => column.toLowerCase())),
    ]),
  );

  for (const { table, rows } of tables) {
    const columns = typeof table === "string" && allowed.get(table.toLowerCase());
    if (!columns) throw refusal(`未知表 ${String(table)}`);
    if (!Array.isArray(rows)) throw refusal(`表 ${table} 的 rows 不是数组`);
    if (rows.length > 0) validateColumns(table, Object.keys(rows[0] ?? {}), columns);
  }
}

export function validateSnapshotFilePaths(tables: readonly UncheckedPayload[]): void {
  for (const { table, rows } of tables) {
    if (typeof table !== "string" || table.toLowerCase() !== "images" || !Array.isArray(rows)) continue;
    for (const row of rows) {
      if (!isRecord(row)) throw refusal("images 行不是对象");
      if (!isSafeLibraryRelPath(row.file_path)) {
        throw refusal(`images.file_path 必须是图库内相对路径，收到 ${String(row.file_path).slice(0, 120)}`);
      }
    }
  }
}

function validateColumns(table: string, columns: string[], allowed: Set<string>): void {
  if (columns.length === 0) throw refusal(`表 ${table} 首行无列`);
  const seen = new Set<string>();
  for (const column of columns) {
    const name = column.toLowerCase();
    if (!allowed.has(name)) throw refusal(`表 ${table} 含未知列 ${column}`);
    // SQLite takes the first of two values for a column: "FILE_PATH" would slip past the test of "file_path".
    if (seen.has(name)) throw refusal(`表 ${table} 含重复列 ${column}`);
    seen.add(name);
  }
}

function refusal(reason: string): AppError {
  return new AppError("E_SNAPSHOT_TABLE", `快照导入拒绝：${reason}`);
}
