/*
 * Creates a log of image changes, with any number of rows per image. The cascade deletes them with
 * the image, so the log doesn't outlive it.
 */
import type { Migration } from "./migration";

export const imageChangeLogs: Migration = {
  version: "0014_image_change_logs",
  sql: `
    CREATE TABLE image_change_logs (
      id INTEGER PRIMARY KEY,
      image_id INTEGER NOT NULL REFERENCES images(id) ON DELETE CASCADE,
      summary TEXT NOT NULL,
      source TEXT NOT NULL CHECK (source IN ('manual', 'csv', 'replace')),
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );
    CREATE INDEX idx_change_logs_image ON image_change_logs(image_id);`,
};
