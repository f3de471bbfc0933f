import { withoutForeignKeys } from "./migration";

const COLUMNS = {
  stores: `
    name TEXT NOT NULL,
    code TEXT NOT NULL UNIQUE
      CHECK (code GLOB '[A-Z]' OR code GLOB '[A-Z][A-Z]' OR code GLOB '[A-Z][A-Z][A-Z]'),
    logo_path TEXT,
    remark TEXT,
    created_at TEXT NOT NULL DEFAULT (datetime('now'))`,
  categories: `
    store_id INTEGER NOT NULL REFERENCES stores(id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    code TEXT NOT NULL
      CHECK (code GLOB '[A-Z]' OR code GLOB '[A-Z][A-Z]' OR code GLOB '[A-Z][A-Z][A-Z]'),
    sample_path TEXT,
    remark TEXT,
    created_at TEXT NOT NULL DEFAULT (datetime('now')),
    UNIQUE (store_id, code)`,
  groups: `
    store_id INTEGER NOT NULL REFERENCES stores(id) ON DELETE CASCADE,
    category_id INTEGER NOT NULL REFERENCES categories(id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    code TEXT,
    created_at TEXT NOT NULL DEFAULT (datetime('now')),
    remark TEXT,
    UNIQUE (store_id, category_id, name)`,
  labels: `
    name TEXT NOT NULL UNIQUE,
    color TEXT,
    ai_enabled INTEGER NOT NULL DEFAULT 1,
    created_at TEXT NOT NULL DEFAULT (datetime('now')),
    text_prompt TEXT`,
};

/** The ids that were given out and deleted before are unknown, and presets may name them. */
const MARGIN = 1000;

/**
 * An id that is deleted never comes again, since presets, filters and choices keep ids alone. Without
 * AUTOINCREMENT, SQLite gives the highest one to the next row.
 */
export const lastingIds = withoutForeignKeys({
  version: "0029_lasting_ids",
  sql: Object.entries(COLUMNS)
    .map(
      ([table, columns]) => `
        CREATE TABLE ${table}_new (id INTEGER PRIMARY KEY AUTOINCREMENT, ${columns});
        INSERT INTO ${table}_new SELECT * FROM ${table};
        DROP TABLE ${table};
        ALTER TABLE ${table}_new RENAME TO ${table};
        DELETE FROM sqlite_sequence WHERE name = '${table}';
        INSERT INTO sqlite_sequence (name, seq)
        SELECT '${table}', coalesce((SELECT max(id) FROM ${table}), 0) + ${MARGIN}
        WHERE EXISTS (SELECT 1 FROM workflows);`,
    )
    .join("\n"),
});
