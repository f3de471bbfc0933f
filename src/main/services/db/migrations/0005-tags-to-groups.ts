/*
 * Renames tags to groups and tag_id to group_id, keeping the rows and their ids.
 */
import { withoutForeignKeys } from "./migration";

export const tagsToGroups = withoutForeignKeys({
  version: "0005_tags_to_groups",
  sql: `
    ALTER TABLE tags RENAME TO groups;
    ALTER TABLE images RENAME COLUMN tag_id TO group_id;
    ALTER TABLE seq_counter RENAME COLUMN tag_id TO group_id;`,
});
