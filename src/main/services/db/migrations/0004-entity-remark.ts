/*
 * Adds an optional remark to stores, categories and tags; rows already there read NULL.
 */
import type { Migration } from "./migration";

export const entityRemark: Migration = {
  version: "0004_entity_remark",
  sql: `
    ALTER TABLE stores ADD COLUMN remark TEXT;
    ALTER TABLE categories ADD COLUMN remark TEXT;
    ALTER TABLE tags ADD COLUMN remark TEXT;`,
};
