import type { Migration } from "./migration";

/** Labels that the user took off an image, so that the AI labeller does not suggest them again. */
export const labelNegativeExamples: Migration = {
  version: "0007_label_negative_examples",
  sql: `
    CREATE TABLE label_negative_examples (
      image_id INTEGER NOT NULL REFERENCES images(id) ON DELETE CASCADE,
      label_id INTEGER NOT NULL REFERENCES labels(id) ON DELETE CASCADE,
      created_at TEXT NOT NULL DEFAULT (datetime('now')),
      PRIMARY KEY (image_id, label_id)
    );
    CREATE INDEX idx_label_neg_label ON label_negative_examples(label_id);`,
};
