/*
 * Adds an optional withdrawn_json to review events; earlier events read NULL.
 */
import type { Migration } from "./migration";

export const reviewWithdrawn: Migration = {
  version: "0027_review_withdrawn",
  sql: "ALTER TABLE risk_review_events ADD COLUMN withdrawn_json TEXT;",
};
