import type { Migration } from "./migration";

/** Asked for each design that is deleted, replaced or exported: has another one of its group an equally large file? */
export const equalSizes: Migration = {
  version: "0033_equal_sizes",
  sql: "CREATE INDEX idx_images_size ON images(store_id, category_id, group_id, size_bytes);",
};
