import { existsSync } from "node:fs";
import Database from "better-sqlite3";
import { getLoadablePath } from "sqlite-vec";
import { runMigrations } from "./migration-runner";
import { type Migration, migrations } from "./migrations";

/** Opens or creates the file and applies the migrations it lacks. After a failure nothing stays open. */
export function openDatabase(path: string, history: readonly Migration[] = migrations): Database.Database {
  if (existsSync(path) && existsSync(`${path}-wal`)) checkReadable(path);

  const database = new Database(path);
  try {
    database.pragma("journal_mode = WAL");
    database.pragma("foreign_keys = ON");
    database.pragma("busy_timeout = 5000");
    // A search reads all vectors, 200 MB for 100,000 images. Mapped, that takes no system call per page.
    database.pragma("mmap_size = 1073741824");
    database.loadExtension(getLoadablePath());
    runMigrations(database, history);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/**
 * Closing a writing connection folds the log that a crash left behind into the main file, even a damaged
 * one. A reading connection never does, so both files stay as they are for whoever tries to rescue them.
 */
function checkReadable(path: string): void {
  const database = new Database(path, { readonly: true });
  try {
    database.exec("SELECT count(*) FROM sqlite_schema");
  } finally {
    database.close();
  }
}
