/*
 * Creates clip templates, each tied to a store and a category. The index on that pair is not
 * unique, so a pair may have several. The cascade removes rows, not the files that their paths
 * name.
 */
import type { Migration } from "./migration";

export const clipTemplates: Migration = {
  version: "0016_clip_templates",
  sql: `
    CREATE TABLE clip_templates (
      id INTEGER PRIMARY KEY,
      store_id INTEGER NOT NULL REFERENCES stores(id) ON DELETE CASCADE,
      category_id INTEGER NOT NULL REFERENCES categories(id) ON DELETE CASCADE,
      name TEXT NOT NULL,
      file_path TEXT NOT NULL,
      mask_path TEXT NOT NULL,
      overlay_path TEXT NOT NULL,
      width INTEGER NOT NULL,
      height INTEGER NOT NULL,
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );
    CREATE INDEX idx_clip_templates_scope ON clip_templates(store_id, category_id);`,
};
