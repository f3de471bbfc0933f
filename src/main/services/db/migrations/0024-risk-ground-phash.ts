import type { Migration } from "./migration";

/** The next check fills the column. The new revision ends the all-clears that were given without it. */
export const riskGroundPhash: Migration = {
  version: "0024_risk_ground_phash",
  sql: `
    ALTER TABLE risk_entries ADD COLUMN ground_phashes_json TEXT;
    UPDATE risk_library_meta SET value = CAST(CAST(value AS INTEGER) + 1 AS TEXT)
    WHERE key = 'revision' AND EXISTS (SELECT 1 FROM infringement_results);`,
};
