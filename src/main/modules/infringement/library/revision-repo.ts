// The revision tells whether a stored comparison with the risk library still holds.

import { dbService } from "@main/services/db";

export function revision(): number {
  const value = dbService.connection
    .prepare<[], string>("SELECT value FROM risk_library_meta WHERE key = 'revision'")
    .pluck()
    .get();
  return Number(value) || 0;
}

function bumpRevision(): void {
  dbService.connection
    .prepare(`
      INSERT INTO risk_library_meta (key, value) VALUES ('revision', '1')
      ON CONFLICT (key) DO UPDATE SET value = CAST(CAST(value AS INTEGER) + 1 AS TEXT)`)
    .run();
}

/** One transaction: a change without its revision would leave stored all-clears in force. */
export function changeLibrary<Result>(change: () => Result): Result {
  return dbService.transaction(() => {
    const result = change();
    bumpRevision();
    return result;
  });
}
