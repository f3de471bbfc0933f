import type { Migration } from "./migration";

/** What a cloud model has made of the labels' descriptions, so that it is paid for each only once. */
export const textVectors: Migration = {
  version: "0032_text_vectors",
  sql: `
    CREATE TABLE text_vectors (
      description TEXT NOT NULL,
      model TEXT NOT NULL,
      vector BLOB NOT NULL,
      PRIMARY KEY (description, model)
    );`,
};
