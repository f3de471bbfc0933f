/*
 * Creates prompts that belong to a category and are deleted with it. The sort_order defaults to 0
 * and may repeat, so it alone doesn't settle the order of ties.
 */
import type { Migration } from "./migration";

export const categoryPrompts: Migration = {
  version: "0018_category_prompts",
  sql: `
    CREATE TABLE category_prompts (
      id INTEGER PRIMARY KEY,
      category_id INTEGER NOT NULL REFERENCES categories(id) ON DELETE CASCADE,
      title TEXT NOT NULL,
      content TEXT NOT NULL,
      sort_order INTEGER NOT NULL DEFAULT 0,
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );
    CREATE INDEX idx_category_prompts_cat ON category_prompts(category_id);`,
};
