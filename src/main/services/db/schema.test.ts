import { insertRows, openTestDb, rowsOf, type TestRows } from "@kit/db";
import { expect, it } from "vitest";

const slot = { group_id: 1, seq: 1 };

it.each<[string, TestRows]>([
  ["codes of one to three letters", { stores: ["A", "AB", "ABC"].map((code) => ({ code })) }],
  ["one category code in two stores", { categories: [1, 2].map((store_id) => ({ store_id, code: "T" })) }],
  [
    "prompts of a store while no category exists",
    { entity_prompts: [{ entity_type: "store", entity_id: 5 }] },
  ],
  [
    "retired placements in a slot that is taken again",
    {
      placements: [0, 0, 1].map((image_id) => ({
        ...slot,
        image_id,
        status: image_id ? "active" : "retired",
      })),
    },
  ],
])("accepts %s", (_, rows) => {
  expect(() => openTestDb(rows)).not.toThrow();
});

it.each<[string, TestRows]>([
  ["one category code twice in a store", { categories: [{ code: "T" }, { code: "T" }] }],
  ["the same content twice", { images: [{ file_hash: "aa" }, { file_hash: "aa" }] }],
  [
    "a placement in an orphan's slot",
    { placements: ["orphan", "active"].map((status, index) => ({ ...slot, image_id: index + 1, status })) },
  ],
  ["an image twice in one store", { placements: [1, 2].map((seq) => ({ image_id: 1, seq })) }],
])("refuses %s", (_, rows) => {
  expect(() => openTestDb(rows)).toThrow(/UNIQUE/);
});

it.each(["ABCD", "a", "A1", ""])('refuses the code "%s"', (code) => {
  const db = openTestDb();
  for (const table of ["stores", "categories"]) {
    expect(() => insertRows(db, { [table]: [{ code }] })).toThrow(/CHECK/);
  }
});

it("deletes what belongs to an image or a store, but no store that is still in use", () => {
  const ofImage = ["image_change_logs", "image_labels", "label_negative_examples"];
  const ofStore = ["categories", "groups", "store_category_sizes", "clip_templates"];
  const tables = [...ofImage, ...ofStore, "placements", "product_bindings"];
  const db = openTestDb(Object.fromEntries(tables.map((table) => [table, [{}]])));
  const filled = () => tables.filter((table) => rowsOf(db, table).length > 0);
  const empty = (table: string) => db.connection.exec(`DELETE FROM ${table}`);

  expect(() => empty("stores")).toThrow(/FOREIGN KEY/);
  empty("images");
  expect(filled()).toEqual([...ofStore, "placements", "product_bindings"]);

  expect(() => empty("stores")).toThrow(/FOREIGN KEY/);
  empty("placements");
  empty("stores");
  expect(filled()).toEqual(["product_bindings"]);
});
