import type { Migration } from "./migration";

/** The next check fills the column. The new revision ends the all-clears that were given without it. */
export const riskCompositions: Migration = {
  version: "0026_risk_compositions",
  sql: `
    ALTER TABLE risk_entries RENAME COLUMN ground_phashes_json TO compositions_json;
    UPDATE risk_entries SET compositions_json = NULL;
    UPDATE risk_library_meta SET value = CAST(CAST(value AS INTEGER) + 1 AS TEXT)
    WHERE key = 'revision' AND EXISTS (SELECT 1 FROM infringement_results);`,
};
