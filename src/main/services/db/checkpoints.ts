import type Database from "better-sqlite3";

const INTERVAL_MS = 1000;

/**
 * Brings what was committed into the main file as soon as nothing more is being written. People copy that file
 * alone while the program runs, or put a backup over it after a crash, when a full log would spoil it.
 */
export function startCheckpoints(database: Database.Database): () => void {
  const countChanges = database.prepare<[], number>("SELECT total_changes()").pluck();
  let lastCount: number | undefined;
  let savedCount: number | undefined;

  const timer = setInterval(() => {
    const count = countChanges.get();
    const isIdle = count === lastCount;
    lastCount = count;
    if (isIdle && count !== savedCount && emptyLog(database)) savedCount = count;
  }, INTERVAL_MS).unref();
  return () => clearInterval(timer);
}

/** False while somebody reads an earlier state, or iterates over rows. */
function emptyLog(database: Database.Database): boolean {
  try {
    // A reader in this very thread would never end while this waits for it.
    database.pragma("busy_timeout = 0");
    return database.pragma("wal_checkpoint(TRUNCATE)", { simple: true }) === 0;
  } catch {
    return false;
  } finally {
    database.pragma("busy_timeout = 5000");
  }
}
