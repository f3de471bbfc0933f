/*
 * Hands the builder two known tables in the wrong order plus a foreign one.
 */
import { expect, it } from "vitest";
import { buildDbSnapshot, SNAPSHOT_TABLE_NAMES } from "./snapshot";

it("sends every snapshot table, parents first, and never another such as the settings", () => {
  const snapshot = buildDbSnapshot({
    settings: [{ key: "token", value: "secret" }],
    images: [{ id: 2 }],
    stores: [{ id: 1 }],
  });

  // Arrays compare by position, so this checks the order of insertion as well as the absence of
  // the foreign table.
  expect(Object.keys(snapshot)).toEqual(SNAPSHOT_TABLE_NAMES);
  expect(snapshot).toMatchObject({
    stores: { table: "stores", rows: [{ id: 1 }] },
    images: { table: "images", rows: [{ id: 2 }] },
    entity_prompts: { table: "entity_prompts", rows: [] },
  });
});
