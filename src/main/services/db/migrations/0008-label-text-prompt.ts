/*
 * Adds an optional text_prompt to labels; labels already there read NULL.
 */
import type { Migration } from "./migration";

export const labelTextPrompt: Migration = {
  version: "0008_label_text_prompt",
  sql: "ALTER TABLE labels ADD COLUMN text_prompt TEXT;",
};
