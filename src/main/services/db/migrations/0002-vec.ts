import type { Migration } from "./migration";

/** The row id of a vector is the id of its image. */
export const vec: Migration = {
  version: "0002_vec",
  sql: "CREATE VIRTUAL TABLE vec_embeddings USING vec0(embedding float[512]);",
};
