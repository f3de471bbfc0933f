import type { Migration } from "./migration";

/**
 * A design that was confirmed as a risk by mistake, and then as safe, stayed listed as a violation. Such entries
 * are switched off rather than deleted, in case the seller has come to rely on one.
 */
export const withdrawSlips: Migration = {
  version: "0028_withdraw_slips",
  sql: `
    UPDATE risk_entries SET enabled = 0
    WHERE source = 'manual' AND coalesce(batch_id, '') = '' AND id IN (
      SELECT added.value
      FROM risk_review_events AS event
      JOIN infringement_results AS result ON result.sha256 = event.sha256 AND result.review = 'safe'
      JOIN json_each(iif(json_valid(event.entry_ids_json), event.entry_ids_json, '[]')) AS added
      WHERE event.undone_at IS NULL);
    UPDATE risk_library_meta SET value = CAST(CAST(value AS INTEGER) + 1 AS TEXT)
    WHERE key = 'revision' AND EXISTS (SELECT 1 FROM infringement_results);`,
};
