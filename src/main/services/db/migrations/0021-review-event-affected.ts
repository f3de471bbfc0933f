/*
 * Adds two id lists to review events; the default makes older events read as empty lists.
 */
import type { Migration } from "./migration";

export const reviewEventAffected: Migration = {
  version: "0021_review_event_affected",
  sql: `
    ALTER TABLE risk_review_events ADD COLUMN confirmed_ids_json TEXT NOT NULL DEFAULT '[]';
    ALTER TABLE risk_review_events ADD COLUMN false_positive_ids_json TEXT NOT NULL DEFAULT '[]';`,
};
