import { withoutForeignKeys } from "./migration";

/** Store and category codes may have three letters; SQLite can change a CHECK only by a rebuild. */
export const code3Letters = withoutForeignKeys({
  version: "0011_code_3letters",
  sql: `
    CREATE TABLE stores_new (
      id INTEGER PRIMARY KEY,
      name TEXT NOT NULL,
      code TEXT NOT NULL UNIQUE
        CHECK (code GLOB '[A-Z]' OR code GLOB '[A-Z][A-Z]' OR code GLOB '[A-Z][A-Z][A-Z]'),
      logo_path TEXT,
      remark TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );
    INSERT INTO stores_new (id, name, code, logo_path, remark, created_at)
    SELECT id, name, code, logo_path, remark, created_at FROM stores;
    DROP TABLE stores;
    ALTER TABLE stores_new RENAME TO stores;

    CREATE TABLE categories_new (
      id INTEGER PRIMARY KEY,
      store_id INTEGER NOT NULL REFERENCES stores(id) ON DELETE CASCADE,
      name TEXT NOT NULL,
      code TEXT NOT NULL
        CHECK (code GLOB '[A-Z]' OR code GLOB '[A-Z][A-Z]' OR code GLOB '[A-Z][A-Z][A-Z]'),
      sample_path TEXT,
      remark TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      UNIQUE (store_id, code)
    );
    INSERT INTO categories_new (id, store_id, name, code, sample_path, remark, created_at)
    SELECT id, store_id, name, code, sample_path, remark, created_at FROM categories;
    DROP TABLE categories;
    ALTER TABLE categories_new RENAME TO categories;`,
});
