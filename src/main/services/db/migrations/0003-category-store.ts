import { withoutForeignKeys } from "./migration";

/** Categories were shared by all stores. Each goes to the first store that has images in it. */
export const categoryStore = withoutForeignKeys({
  version: "0003_category_store",
  sql: `
    CREATE TABLE categories_new (
      id INTEGER PRIMARY KEY,
      store_id INTEGER NOT NULL REFERENCES stores(id) ON DELETE CASCADE,
      name TEXT NOT NULL,
      code TEXT NOT NULL CHECK (code GLOB '[A-Z]' OR code GLOB '[A-Z][A-Z]'),
      sample_path TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      UNIQUE (store_id, code)
    );
    INSERT INTO categories_new (id, store_id, name, code, sample_path, created_at)
    SELECT
      id,
      coalesce(
        (SELECT min(store_id) FROM images WHERE category_id = categories.id),
        (SELECT min(id) FROM stores)
      ),
      name, code, sample_path, created_at
    FROM categories;
    DROP TABLE categories;
    ALTER TABLE categories_new RENAME TO categories;`,
});
