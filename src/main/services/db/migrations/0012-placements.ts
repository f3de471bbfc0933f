import type { Migration } from "./migration";

/**
 * Usages become placements, and every image gets its home placement. `image_id` is no foreign key:
 * a placement outlives its image, so that the slot and the item code keep their identity.
 */
export const placements: Migration = {
  version: "0012_placements",
  sql: `
    CREATE TABLE placements (
      id INTEGER PRIMARY KEY,
      image_id INTEGER NOT NULL,
      image_name TEXT NOT NULL,
      store_id INTEGER NOT NULL REFERENCES stores(id),
      category_id INTEGER NOT NULL REFERENCES categories(id),
      group_id INTEGER NOT NULL REFERENCES groups(id),
      seq INTEGER NOT NULL,
      code TEXT NOT NULL,
      origin TEXT NOT NULL DEFAULT 'import' CHECK (origin IN ('import', 'reuse')),
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      UNIQUE (store_id, category_id, group_id, seq),
      UNIQUE (image_id, store_id)
    );
    CREATE INDEX idx_placements_image ON placements(image_id);
    CREATE INDEX idx_placements_scope ON placements(store_id, category_id, group_id);

    INSERT INTO placements (image_id, image_name, store_id, category_id, group_id, seq, code, created_at)
    SELECT u.image_id, i.name, u.store_id, u.category_id, i.group_id, i.seq, i.name, u.used_at
    FROM usages u JOIN images i ON i.id = u.image_id
    ORDER BY u.id;

    INSERT INTO placements (image_id, image_name, store_id, category_id, group_id, seq, code, created_at)
    SELECT i.id, i.name, i.store_id, i.category_id, i.group_id, i.seq, i.name, i.imported_at
    FROM images i
    WHERE NOT EXISTS (SELECT 1 FROM placements p WHERE p.image_id = i.id AND p.store_id = i.store_id)
    ORDER BY i.id;

    DROP TABLE usages;`,
};
