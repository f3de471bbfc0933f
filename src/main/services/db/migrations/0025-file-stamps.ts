import type { Migration } from "./migration";

/** What the inventory has last read in a library file. A table of its own: partners copy that of the images. */
export const fileStamps: Migration = {
  version: "0025_file_stamps",
  sql: `
    CREATE TABLE file_stamps (
      file_path TEXT PRIMARY KEY,
      size_bytes INTEGER NOT NULL,
      modified_ms INTEGER NOT NULL,
      file_hash TEXT NOT NULL
    ) WITHOUT ROWID;`,
};
