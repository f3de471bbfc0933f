import type { Migration } from "./migration";

/** `image_id` is no foreign key: a binding outlives its image. */
export const productBindings: Migration = {
  version: "0013_product_bindings",
  sql: `
    CREATE TABLE product_bindings (
      id INTEGER PRIMARY KEY,
      image_id INTEGER NOT NULL,
      image_code TEXT NOT NULL,
      platform TEXT NOT NULL DEFAULT 'temu',
      product_id TEXT NOT NULL,
      store_hint INTEGER,
      match_method TEXT NOT NULL CHECK (match_method IN ('hash', 'phash', 'clip', 'csv', 'manual')),
      confidence REAL,
      source TEXT NOT NULL CHECK (source IN ('auto', 'confirmed')),
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      UNIQUE (platform, product_id, image_id)
    );
    CREATE INDEX idx_bindings_image ON product_bindings(image_id);
    CREATE INDEX idx_bindings_product ON product_bindings(platform, product_id);`,
};
