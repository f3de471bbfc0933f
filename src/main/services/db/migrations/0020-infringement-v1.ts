import type { Migration } from "./migration";

/** Verdicts become conclusions with a coverage; reviews, package imports and runs get their histories. */
export const infringementV1: Migration = {
  version: "0020_infringement_v1",
  sql: `
    ALTER TABLE risk_entries ADD COLUMN kind TEXT NOT NULL DEFAULT 'image';
    ALTER TABLE risk_entries ADD COLUMN enabled INTEGER NOT NULL DEFAULT 1;
    ALTER TABLE risk_entries ADD COLUMN demoted INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE risk_entries ADD COLUMN negative_of TEXT;
    ALTER TABLE risk_entries ADD COLUMN hit_count INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE risk_entries ADD COLUMN confirmed_risk INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE risk_entries ADD COLUMN false_positive INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE risk_entries ADD COLUMN batch_id TEXT;
    UPDATE risk_entries SET kind = 'negative' WHERE image_path IS NULL AND verdict = 'normal';
    CREATE INDEX idx_risk_kind ON risk_entries(kind);
    CREATE INDEX idx_risk_enabled ON risk_entries(enabled);
    CREATE INDEX idx_risk_batch ON risk_entries(batch_id);

    CREATE TABLE infringement_results_new (
      id INTEGER PRIMARY KEY,
      file_path TEXT NOT NULL,
      sha256 TEXT NOT NULL UNIQUE,
      phash TEXT,
      conclusion TEXT NOT NULL CHECK (conclusion IN ('not_checked', 'none', 'medium', 'high')),
      coverage TEXT NOT NULL DEFAULT 'none' CHECK (coverage IN ('none', 'local_only', 'cloud_only', 'full')),
      findings_json TEXT NOT NULL DEFAULT '[]',
      signals_json TEXT NOT NULL DEFAULT '[]',
      cloud_called INTEGER NOT NULL DEFAULT 0,
      cloud_raw_json TEXT,
      review TEXT NOT NULL DEFAULT 'unreviewed' CHECK (review IN ('unreviewed', 'risk', 'safe')),
      risk_revision INTEGER NOT NULL DEFAULT 0,
      batch_id TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      reviewed_at TEXT
    );
    INSERT INTO infringement_results_new (
      id, file_path, sha256, phash, findings_json, cloud_called, cloud_raw_json, review, created_at,
      reviewed_at, conclusion, coverage
    )
    SELECT
      id, file_path, sha256, phash, findings_json, cloud_called, cloud_raw_json, review, created_at,
      reviewed_at,
      CASE WHEN verdict IN ('high', 'medium') THEN verdict ELSE 'none' END,
      CASE WHEN cloud_called = 1 THEN 'cloud_only' ELSE 'none' END
    FROM infringement_results;

    -- A keyword hit is a weak signal from now on, not a finding. One cached result with damaged JSON must
    -- not keep the application from starting, so such a row is left as it is.
    UPDATE infringement_results_new
    SET signals_json = (
      SELECT json_group_array(json_object(
        'type', 'keyword',
        'label', value -> 'label',
        'category', value -> 'category',
        'entryId', value -> 'entryId',
        'entryTitle', value -> 'entryTitle',
        'entryImage', value -> 'entryImage',
        'detail', value -> 'description'
      ))
      FROM json_each(findings_json) WHERE value ->> 'source' = 'keyword'
    )
    WHERE conclusion = 'none' AND instr(findings_json, '"source":"keyword"') AND json_valid(findings_json);

    UPDATE infringement_results_new
    SET findings_json = (
      SELECT json_group_array(json(value)) FROM json_each(findings_json) WHERE value ->> 'source' <> 'keyword'
    )
    WHERE instr(findings_json, '"source":"keyword"') AND json_valid(findings_json);

    DROP TABLE infringement_results;
    ALTER TABLE infringement_results_new RENAME TO infringement_results;
    CREATE INDEX idx_infringement_created ON infringement_results(created_at);
    CREATE INDEX idx_infringement_batch ON infringement_results(batch_id);

    CREATE TABLE risk_review_events (
      id INTEGER PRIMARY KEY,
      sha256 TEXT NOT NULL,
      old_review TEXT NOT NULL,
      new_review TEXT NOT NULL,
      source TEXT NOT NULL,
      group_key TEXT,
      finding_json TEXT,
      entry_ids_json TEXT NOT NULL DEFAULT '[]',
      negative_ids_json TEXT NOT NULL DEFAULT '[]',
      cloud_fp_json TEXT,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      undone_at TEXT
    );
    CREATE INDEX idx_review_events_sha ON risk_review_events(sha256);
    CREATE INDEX idx_review_events_group ON risk_review_events(group_key);

    CREATE TABLE risk_import_batches (
      batch_id TEXT PRIMARY KEY,
      package_path TEXT NOT NULL,
      source TEXT NOT NULL,
      total INTEGER NOT NULL DEFAULT 0,
      imported INTEGER NOT NULL DEFAULT 0,
      merged INTEGER NOT NULL DEFAULT 0,
      duplicated INTEGER NOT NULL DEFAULT 0,
      summary_json TEXT,
      imported_at TEXT NOT NULL DEFAULT (datetime('now')),
      rolled_back_at TEXT
    );

    CREATE TABLE risk_import_batch_items (
      id INTEGER PRIMARY KEY,
      batch_id TEXT NOT NULL,
      entry_id INTEGER NOT NULL,
      action TEXT NOT NULL,
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );
    CREATE INDEX idx_import_batch_items_batch ON risk_import_batch_items(batch_id);

    CREATE TABLE infringement_batches (
      batch_id TEXT PRIMARY KEY,
      scanned_at TEXT NOT NULL,
      total INTEGER NOT NULL DEFAULT 0,
      high INTEGER NOT NULL DEFAULT 0,
      medium INTEGER NOT NULL DEFAULT 0,
      none_count INTEGER NOT NULL DEFAULT 0,
      not_checked INTEGER NOT NULL DEFAULT 0,
      cloud_called INTEGER NOT NULL DEFAULT 0,
      cache_hits INTEGER NOT NULL DEFAULT 0,
      coverage TEXT NOT NULL DEFAULT 'none',
      summary_json TEXT NOT NULL,
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );

    CREATE TABLE cloud_false_positive_stats (
      service TEXT NOT NULL,
      label TEXT NOT NULL,
      count INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (service, label)
    );

    CREATE TABLE risk_library_meta (
      key TEXT PRIMARY KEY,
      value TEXT NOT NULL
    );
    INSERT INTO risk_library_meta (key, value) VALUES ('revision', '1');

    CREATE INDEX idx_risk_negative_of ON risk_entries(negative_of);`,
};
