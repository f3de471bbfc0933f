import type { Migration } from "./migration";

/** Risk entries get a verdict and may lack an image; SQLite can drop a NOT NULL only by a rebuild. */
export const riskVerdict: Migration = {
  version: "0010_risk_verdict",
  sql: `
    CREATE TABLE risk_entries_new (
      id INTEGER PRIMARY KEY,
      source TEXT NOT NULL DEFAULT 'manual' CHECK (source IN ('temu', 'thirdparty', 'manual', 'cloud')),
      verdict TEXT NOT NULL DEFAULT 'violation' CHECK (verdict IN ('violation', 'suspect', 'normal')),
      category TEXT NOT NULL DEFAULT 'other' CHECK (category IN (
        'trademark', 'watermark', 'character', 'patent', 'photo', 'text', 'font', 'pattern', 'taboo', 'other'
      )),
      title TEXT NOT NULL,
      description TEXT,
      platform TEXT,
      image_path TEXT,
      original_path TEXT,
      sha256 TEXT,
      phash TEXT,
      score INTEGER,
      keywords_json TEXT NOT NULL DEFAULT '[]',
      external_ref TEXT,
      product_id TEXT,
      extra_json TEXT,
      embedding_status TEXT NOT NULL DEFAULT 'pending' CHECK (embedding_status IN ('ok', 'pending')),
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );
    INSERT INTO risk_entries_new (
      id, source, category, title, description, platform, image_path, original_path, sha256, phash,
      keywords_json, external_ref, product_id, embedding_status, created_at
    )
    SELECT
      id, source, category, title, description, platform, image_path, original_path, sha256, phash,
      keywords_json, external_ref, product_id, embedding_status, created_at
    FROM risk_entries;
    DROP TABLE risk_entries;
    ALTER TABLE risk_entries_new RENAME TO risk_entries;

    CREATE INDEX idx_risk_sha256 ON risk_entries(sha256);
    CREATE INDEX idx_risk_phash ON risk_entries(phash);
    CREATE INDEX idx_risk_source ON risk_entries(source);
    CREATE INDEX idx_risk_verdict ON risk_entries(verdict);`,
};
