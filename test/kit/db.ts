import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DB_FILE_NAME, type DbService, dbService } from "@main/services/db";
import { settingsService } from "@main/services/settings";
import { shell } from "@shell/index";
import { afterTest } from "./cleanup";
import { insertRows, type Row, type TestRows } from "./rows";
import { resetTaskLane } from "./tasks";
import { tempDir } from "./temp";

export { insertRows, type Row, type TestRows };

let emptyDatabase: Buffer | undefined;
let isOpen = false;

/**
 * Opens the process-wide `dbService` on a migrated database in the test's user-data folder and inserts the
 * rows (see `insertRows`). A second call in the same test only adds its rows.
 */
export function openTestDb({ settings = [], ...rows }: TestRows = {}): DbService {
  if (!isOpen) {
    openMigrated(shell.info.userDataDir);
    isOpen = true;
    afterTest(async () => {
      isOpen = false;
      await resetTaskLane();
      dbService.close();
    });
  }
  insertRows(dbService, rows);
  // The service keeps this table in memory and would not notice a direct insert.
  for (const { key, value } of settings) settingsService.set(String(key), String(value));
  return dbService;
}

/** Every row of a table, in the order of the row ids. */
export function rowsOf<R = Row>(db: DbService, table: string): R[] {
  return db.connection.prepare<[], R>(`SELECT * FROM ${table} ORDER BY rowid`).all();
}

/** Chooses an empty folder as the library root. It opens the database if the test has not done so yet. */
export function useLibraryRoot(): string {
  openTestDb();
  const { libraryRoot } = settingsService.update({ libraryRoot: tempDir() });
  mkdirSync(join(libraryRoot, "_thumbnails"));
  return libraryRoot;
}

/** The migrations run once per test file; the other tests start from a copy of the result. */
function openMigrated(userDataDir: string): void {
  const path = join(userDataDir, DB_FILE_NAME);
  if (!existsSync(path)) {
    emptyDatabase ??= migrateEmptyDatabase();
    writeFileSync(path, emptyDatabase);
  }
  dbService.init(userDataDir);
}

function migrateEmptyDatabase(): Buffer {
  dbService.init(tempDir());
  dbService.close();
  return readFileSync(dbService.path);
}
