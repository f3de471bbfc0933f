// SQLite would hand the id of the newest deleted entry out again, while findings, review events and import
// batches still name it: an undo would then delete a stranger. So the last id given is remembered.

import { dbService } from "@main/services/db";

/** Call it inside the transaction that inserts the entry. */
export function takeEntryId(): number {
  const { connection } = dbService;
  const remembered = connection
    .prepare<[], string>("SELECT value FROM risk_library_meta WHERE key = 'last_entry_id'")
    .pluck()
    .get();
  const highest = connection.prepare<[], number | null>("SELECT max(id) FROM risk_entries").pluck().get();

  const id = Math.max(Number(remembered) || highestIdStillNamed(), highest ?? 0) + 1;
  connection
    .prepare("INSERT OR REPLACE INTO risk_library_meta (key, value) VALUES ('last_entry_id', ?)")
    .run(String(id));
  return id;
}

/** For a library from before the last id was remembered. */
function highestIdStillNamed(): number {
  const id = dbService.connection
    .prepare<[], number | null>(`
      WITH event_lists (list) AS (
        SELECT entry_ids_json FROM risk_review_events
        UNION SELECT negative_ids_json FROM risk_review_events
        UNION SELECT confirmed_ids_json FROM risk_review_events
        UNION SELECT false_positive_ids_json FROM risk_review_events
      )
      SELECT max(id) FROM (
        SELECT entry_id AS id FROM risk_import_batch_items
        UNION ALL SELECT value FROM event_lists, json_each(iif(json_valid(list), list, '[]'))
        UNION ALL SELECT value FROM infringement_results,
          json_tree(iif(json_valid(findings_json), findings_json, '[]'))
          WHERE findings_json <> '[]' AND key = 'entryId'
      ) WHERE typeof(id) = 'integer'`)
    .pluck()
    .get();
  return id ?? 0;
}
