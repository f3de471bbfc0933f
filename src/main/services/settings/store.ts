import type { Connection, DbService } from "@main/services/db";

export type SettingRows = ReadonlyMap<string, string>;

/** The `settings` table, kept in memory between writes. Nobody else writes it. */
export class SettingsStore {
  private cache: { connection: Connection; rows: SettingRows } | undefined;

  constructor(private readonly dbService: DbService) {}

  /** The very same map for as long as nothing is written and the database stays open. */
  rows(): SettingRows {
    const { connection } = this.dbService;
    if (this.cache?.connection === connection) return this.cache.rows;

    const rows = new Map(
      connection.prepare<[], [string, string]>("SELECT key, value FROM settings").raw().all(),
    );
    // What an open transaction has written may still be rolled back.
    if (!connection.inTransaction) this.cache = { connection, rows };
    return rows;
  }

  get(key: string): string | undefined {
    return this.rows().get(key);
  }

  set(key: string, value: string): void {
    this.cache = undefined;
    this.dbService.connection
      .prepare(`
        INSERT INTO settings (key, value) VALUES (?, ?)
        ON CONFLICT (key) DO UPDATE SET value = excluded.value`)
      .run(key, value);
  }

  delete(key: string): void {
    this.cache = undefined;
    this.dbService.connection.prepare("DELETE FROM settings WHERE key = ?").run(key);
  }
}
