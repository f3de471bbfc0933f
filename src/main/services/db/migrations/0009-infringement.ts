import type { Migration } from "./migration";

/** Risk vectors have a table of their own, so that they never turn up in a search of the library. */
export const infringement: Migration = {
  version: "0009_infringement",
  sql: `
    CREATE TABLE risk_entries (
      id INTEGER PRIMARY KEY,
      source TEXT NOT NULL DEFAULT 'manual' CHECK (source IN ('temu', 'thirdparty', 'manual', 'cloud')),
      category TEXT NOT NULL DEFAULT 'other' CHECK (category IN (
        'trademark', 'watermark', 'character', 'patent', 'photo', 'text', 'font', 'pattern', 'taboo', 'other'
      )),
      title TEXT NOT NULL,
      description TEXT,
      platform TEXT,
      image_path TEXT NOT NULL,
      original_path TEXT,
      sha256 TEXT,
      phash TEXT,
      keywords_json TEXT NOT NULL DEFAULT '[]',
      external_ref TEXT,
      product_id TEXT,
      embedding_status TEXT NOT NULL DEFAULT 'pending' CHECK (embedding_status IN ('ok', 'pending')),
      created_at TEXT NOT NULL DEFAULT (datetime('now'))
    );
    CREATE INDEX idx_risk_sha256 ON risk_entries(sha256);
    CREATE INDEX idx_risk_phash ON risk_entries(phash);
    CREATE INDEX idx_risk_source ON risk_entries(source);

    CREATE VIRTUAL TABLE vec_risk_embeddings USING vec0(embedding float[512]);

    CREATE TABLE infringement_results (
      id INTEGER PRIMARY KEY,
      file_path TEXT NOT NULL,
      sha256 TEXT NOT NULL UNIQUE,
      phash TEXT,
      verdict TEXT NOT NULL CHECK (verdict IN ('high', 'medium', 'low', 'safe')),
      findings_json TEXT NOT NULL,
      cloud_called INTEGER NOT NULL DEFAULT 0,
      cloud_raw_json TEXT,
      review TEXT NOT NULL DEFAULT 'unreviewed' CHECK (review IN ('unreviewed', 'risk', 'safe')),
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      reviewed_at TEXT
    );
    CREATE INDEX idx_infringement_created ON infringement_results(created_at);`,
};
