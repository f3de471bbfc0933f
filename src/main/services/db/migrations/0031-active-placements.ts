import type { Migration } from "./migration";

/** The counts of shops, categories and groups, and the lists below them, need nothing else of a placement. */
export const activePlacements: Migration = {
  version: "0031_active_placements",
  sql: `
    CREATE INDEX idx_placements_active ON placements(store_id, category_id, group_id, image_id, seq)
    WHERE status = 'active';`,
};
