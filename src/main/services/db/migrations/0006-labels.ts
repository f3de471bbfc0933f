/*
 * Creates labels and the table that links them to images. The pair of ids is the primary key, so
 * an image carries a label once, whether the source is manual or ai. Deleting the image or the
 * label cascades to the link.
 */
import type { Migration } from "./migration";

export const labels: Migration = {
  version: "0006_labels",
  sql: `
    CREATE TABLE labels (
      id INTEGER PRIMARY KEY,
      name TEXT NOT NULL UNIQUE,
      color TEXT,
      ai_enabled INTEGER NOT NULL DEFAULT 1,
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );

    CREATE TABLE image_labels (
      image_id INTEGER NOT NULL REFERENCES images(id) ON DELETE CASCADE,
      label_id INTEGER NOT NULL REFERENCES labels(id) ON DELETE CASCADE,
      source TEXT NOT NULL DEFAULT 'manual' CHECK (source IN ('manual', 'ai')),
      confidence REAL,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      PRIMARY KEY (image_id, label_id)
    );
    CREATE INDEX idx_image_labels_label ON image_labels(label_id);
    CREATE INDEX idx_image_labels_image ON image_labels(image_id);`,
};
