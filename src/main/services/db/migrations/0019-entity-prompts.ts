import type { Migration } from "./migration";

/** Stores and groups get prompts too. A renamed column would keep its reference to `categories`. */
export const entityPrompts: Migration = {
  version: "0019_entity_prompts",
  sql: `
    CREATE TABLE entity_prompts (
      id INTEGER PRIMARY KEY,
      entity_id INTEGER NOT NULL,
      title TEXT NOT NULL,
      content TEXT NOT NULL,
      sort_order INTEGER NOT NULL DEFAULT 0,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      entity_type TEXT NOT NULL DEFAULT 'category' CHECK (entity_type IN ('store', 'category', 'group'))
    );
    INSERT INTO entity_prompts (id, entity_id, title, content, sort_order, created_at)
    SELECT id, category_id, title, content, sort_order, created_at FROM category_prompts;
    DROP TABLE category_prompts;
    CREATE INDEX idx_entity_prompts_entity ON entity_prompts(entity_type, entity_id);`,
};
