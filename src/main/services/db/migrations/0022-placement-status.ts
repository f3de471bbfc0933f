import { withoutForeignKeys } from "./migration";

/**
 * A placement is "active" while its image exists, "orphan" once the image is deleted (its slot stays
 * reserved) and "retired" once the file is purged from the trash (its slot is free again).
 */
export const placementStatus = withoutForeignKeys({
  version: "0022_placement_status",
  sql: `
    CREATE TABLE placements_new (
      id INTEGER PRIMARY KEY,
      image_id INTEGER NOT NULL,
      image_name TEXT NOT NULL,
      store_id INTEGER NOT NULL REFERENCES stores(id),
      category_id INTEGER NOT NULL REFERENCES categories(id),
      group_id INTEGER NOT NULL REFERENCES groups(id),
      seq INTEGER NOT NULL,
      code TEXT NOT NULL,
      origin TEXT NOT NULL DEFAULT 'import' CHECK (origin IN ('import', 'reuse')),
      status TEXT NOT NULL DEFAULT 'active' CHECK (status IN ('active', 'orphan', 'retired')),
      orphaned_at TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );
    INSERT INTO placements_new (
      id, image_id, image_name, store_id, category_id, group_id, seq, code, origin, created_at,
      status, orphaned_at
    )
    SELECT
      p.id, p.image_id, p.image_name, p.store_id, p.category_id, p.group_id, p.seq, p.code, p.origin,
      p.created_at,
      CASE WHEN i.id IS NULL THEN 'orphan' ELSE 'active' END,
      CASE WHEN i.id IS NULL THEN datetime('now') END
    FROM placements p LEFT JOIN images i ON i.id = p.image_id;
    DROP TABLE placements;
    ALTER TABLE placements_new RENAME TO placements;

    CREATE UNIQUE INDEX ux_placements_slot ON placements(store_id, category_id, group_id, seq)
      WHERE status <> 'retired';
    CREATE UNIQUE INDEX ux_placements_image_store ON placements(image_id, store_id)
      WHERE status <> 'retired';
    CREATE INDEX idx_placements_image ON placements(image_id);
    CREATE INDEX idx_placements_scope ON placements(store_id, category_id, group_id);`,
});
