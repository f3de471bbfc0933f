import { existsSync } from "node:fs";
import Database from "better-sqlite3";
import { getLoadablePath } from "sqlite-vec";
import { asDamage, assertSound } from "./damage";
import { claimLog } from "./log-owner";
import { runMigrations } from "./migration-runner";
import { type Migration, migrations } from "./migrations";

/** Opens or creates the file and applies the migrations it lacks. After a failure nothing stays open. */
export function openDatabase(path: string, history: readonly Migration[] = migrations): Database.Database {
  // An orderly end removes the log.
  if (existsSync(path) && existsSync(`${path}-wal`)) assertSound(path);

  const database = new Database(path);
  try {
    database.pragma("journal_mode = WAL");
    claimLog(database);
    database.pragma("foreign_keys = ON");
    database.pragma("busy_timeout = 5000");
    // A search reads all vectors, 200 MB for 100,000 images. Mapped, that takes no system call per page.
    database.pragma("mmap_size = 1073741824");
    database.loadExtension(getLoadablePath());
    runMigrations(database, history);
    return database;
  } catch (error) {
    database.close();
    throw asDamage(error, path);
  }
}
