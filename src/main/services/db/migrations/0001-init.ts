/*
 * Lays down the base schema: stores, categories, a size for each pair of them, tags, images,
 * usages, sequence counters and settings. Images hang on a store, a category and a tag, and hold a
 * seq that is unique within those three. Later migrations alter these tables in place or rebuild
 * them, so they rely on the names and columns given here.
 */
import type { Migration } from "./migration";

/**
 * A code is one or two capital letters: "A" and "AB" pass, "ab" and "ABC" fail, as GLOB heeds
 * case. Deleting a store cascades to its sizes and tags, but images refer to it without a cascade,
 * so with foreign keys on the delete fails while images remain. The unique file_hash keeps the
 * same hash from being stored twice, even under another name or path. The image_id in usages is no
 * foreign key, so a usage can outlive its image. The counters have no references either, and start
 * at 0.
 */
export const init: Migration = {
  version: "0001_init",
  sql: `
    CREATE TABLE stores (
      id INTEGER PRIMARY KEY,
      name TEXT NOT NULL,
      code TEXT NOT NULL UNIQUE CHECK (code GLOB '[A-Z]' OR code GLOB '[A-Z][A-Z]'),
      logo_path TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );

    CREATE TABLE categories (
      id INTEGER PRIMARY KEY,
      name TEXT NOT NULL,
      code TEXT NOT NULL UNIQUE CHECK (code GLOB '[A-Z]' OR code GLOB '[A-Z][A-Z]'),
      sample_path TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );

    CREATE TABLE store_category_sizes (
      store_id INTEGER NOT NULL REFERENCES stores(id) ON DELETE CASCADE,
      category_id INTEGER NOT NULL REFERENCES categories(id) ON DELETE CASCADE,
      width INTEGER NOT NULL,
      height INTEGER NOT NULL,
      PRIMARY KEY (store_id, category_id)
    );

    CREATE TABLE tags (
      id INTEGER PRIMARY KEY,
      store_id INTEGER NOT NULL REFERENCES stores(id) ON DELETE CASCADE,
      category_id INTEGER NOT NULL REFERENCES categories(id) ON DELETE CASCADE,
      name TEXT NOT NULL,
      code TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      UNIQUE (store_id, category_id, name)
    );

    CREATE TABLE images (
      id INTEGER PRIMARY KEY,
      store_id INTEGER NOT NULL REFERENCES stores(id),
      category_id INTEGER NOT NULL REFERENCES categories(id),
      tag_id INTEGER NOT NULL REFERENCES tags(id),
      seq INTEGER NOT NULL,
      name TEXT NOT NULL UNIQUE,
      original_filename TEXT NOT NULL,
      file_path TEXT NOT NULL UNIQUE,
      file_hash TEXT NOT NULL UNIQUE,
      width INTEGER NOT NULL,
      height INTEGER NOT NULL,
      format TEXT NOT NULL,
      size_bytes INTEGER NOT NULL,
      imported_at TEXT NOT NULL DEFAULT (datetime('now')),
      product_id TEXT,
      title TEXT,
      element_desc TEXT,
      note TEXT,
      extra_json TEXT,
      vector_status TEXT NOT NULL DEFAULT 'pending' CHECK (vector_status IN ('ok', 'pending')),
      unavailable INTEGER NOT NULL DEFAULT 0,
      UNIQUE (store_id, category_id, tag_id, seq)
    );
    CREATE INDEX idx_images_store_cat ON images(store_id, category_id);
    CREATE INDEX idx_images_hash ON images(file_hash);

    CREATE TABLE usages (
      id INTEGER PRIMARY KEY,
      image_id INTEGER NOT NULL,
      image_name TEXT NOT NULL,
      store_id INTEGER NOT NULL REFERENCES stores(id),
      category_id INTEGER NOT NULL REFERENCES categories(id),
      used_at TEXT NOT NULL DEFAULT (datetime('now')),
      UNIQUE (image_id, store_id)
    );
    CREATE INDEX idx_usages_image ON usages(image_id);
    CREATE INDEX idx_usages_hit ON usages(store_id, category_id);

    CREATE TABLE seq_counter (
      store_id INTEGER NOT NULL,
      category_id INTEGER NOT NULL,
      tag_id INTEGER NOT NULL,
      current_seq INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (store_id, category_id, tag_id)
    );

    CREATE TABLE settings (
      key TEXT PRIMARY KEY,
      value TEXT NOT NULL
    );`,
};
