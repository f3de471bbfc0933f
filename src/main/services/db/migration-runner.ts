/*
 * Brings a database up to date, with the schema_version table as its ledger. An ordinary migration
 * commits together with its ledger row; a raw one runs outside that wrapper. An error ends the
 * loop, and the migrations before it stay applied.
 */
import { logInfo } from "@main/services/logger";
import type Database from "better-sqlite3";
import type { Migration } from "./migrations";

/** Applies, in list order, every migration that the ledger lacks. Each commits or fails on its own. */
export function runMigrations(database: Database.Database, history: readonly Migration[]): void {
  database.exec(`
    CREATE TABLE IF NOT EXISTS schema_version (
      version TEXT PRIMARY KEY,
      applied_at TEXT NOT NULL DEFAULT (datetime('now'))
    )`);
  const applied = new Set(database.prepare("SELECT version FROM schema_version").pluck().all());

  for (const migration of history) {
    if (applied.has(migration.version)) continue;
    if (migration.raw) applyRaw(database, migration);
    else applyInTransaction(database, migration);
    logInfo("MAIN", `[db] 迁移已应用: ${migration.version}`);
  }
}

function applyInTransaction(database: Database.Database, { version, sql }: Migration): void {
  database.transaction(() => {
    database.exec(sql);
    database.prepare("INSERT INTO schema_version (version) VALUES (?)").run(version);
  })();
}

/**
 * Writes no ledger row, so the script has to insert its own version, or the next call would run it
 * again.
 */
function applyRaw(database: Database.Database, { sql }: Migration): void {
  try {
    database.exec(sql);
  } catch (error) {
    if (database.inTransaction) database.exec("ROLLBACK");
    throw error;
  } finally {
    database.pragma("foreign_keys = ON");
  }
}
