import { insertRows, openTestDb, rowsOf } from "@kit/db";
import { buildDbSnapshot, LAN_API_VERSION, SNAPSHOT_TABLE_NAMES } from "@shared/api";
import { describe, expect, it } from "vitest";
import type { DbService, SnapshotTablePayload } from "./index";

const vectorOf = (rowid: number) => ({ rowid, embedding: new Float32Array(512).fill(rowid) });

/**
 * What partners of version 3 copy. They refuse a table with a column that they do not know, so a change here
 * needs the next `LAN_API_VERSION`. A table of its own needs none.
 */
const COLUMNS_OF_VERSION_3 = {
  stores: "id name code logo_path remark created_at",
  categories: "id store_id name code sample_path remark created_at",
  groups: "id store_id category_id name code created_at remark",
  images:
    "id store_id category_id group_id seq name original_filename file_path file_hash width height format size_bytes imported_at product_id title element_desc note extra_json vector_status unavailable",
  image_change_logs: "id image_id summary source created_at",
  placements:
    "id image_id image_name store_id category_id group_id seq code origin status orphaned_at created_at",
  product_bindings:
    "id image_id image_code platform product_id store_hint match_method confidence source created_at",
  seq_counter: "store_id category_id group_id current_seq",
  store_category_sizes:
    "store_id category_id width height bleed_top bleed_right bleed_bottom bleed_left bleed_mode deliver_ratio_w deliver_ratio_h deliver_format",
  clip_templates: "id store_id category_id name file_path mask_path overlay_path width height created_at",
  entity_prompts: "id entity_id title content sort_order created_at entity_type",
};

/** One row in every snapshot table, and some that stay on this machine. */
function openLibrary(): DbService {
  return openTestDb({
    ...Object.fromEntries(SNAPSHOT_TABLE_NAMES.map((table) => [table, [{}]])),
    image_labels: [{}],
    task_runs: [{}],
    settings: [{ key: "theme", value: "dark" }],
    vec_embeddings: [vectorOf(1)],
  });
}

async function overTheWire(db: DbService): Promise<SnapshotTablePayload[]> {
  return Object.values(JSON.parse(JSON.stringify(buildDbSnapshot(await db.exportSnapshot()))));
}

const replace = (db: DbService, tables: SnapshotTablePayload[]) => db.replaceSnapshotData(tables, () => {});
const snapshotRows = (db: DbService) => SNAPSHOT_TABLE_NAMES.flatMap((table) => rowsOf(db, table));

function localState(db: DbService) {
  const tables = ["settings", "schema_version", "task_runs", "labels", "image_labels", "vec_embeddings"];
  return {
    rows: tables.map((table) => rowsOf(db, table)),
    foreignKeys: db.connection.pragma("foreign_keys", { simple: true }),
  };
}

const wholeState = (db: DbService) => ({ ...localState(db), snapshot: snapshotRows(db) });

it("clears only the snapshot tables, and an import brings them back exactly", async () => {
  const db = openLibrary();
  const before = wholeState(db);
  const backup = await overTheWire(db);

  replace(db, []);
  expect(snapshotRows(db)).toEqual([]);
  expect(before).toMatchObject(localState(db));

  replace(db, backup);
  expect(wholeState(db)).toEqual(before);
});

it("exports the tables as they were at the call, whatever is written while it reads", async () => {
  const db = openLibrary();
  const before = snapshotRows(db);

  const exporting = db.exportSnapshot();
  replace(db, []);

  expect(Object.values(await exporting).flat()).toEqual(before);
});

it("writes only the rows that differ, and ends with exactly the wanted ones", async () => {
  const db = openLibrary();
  insertRows(db, { images: Array.from({ length: 1001 }, (_, index) => ({ id: index + 2 })) });
  const [before, wanted] = [wholeState(db), await overTheWire(db)];
  db.connection.exec(`
    UPDATE images SET title = '改过' WHERE id = 1002; DELETE FROM images WHERE id = 5;
    UPDATE seq_counter SET current_seq = 99; INSERT INTO stores (id, name, code) VALUES (9, '多出', 'X')`);

  const { missing, outdated } = await db.findSnapshotChanges(wanted);
  db.replaceSnapshotData(missing, () => {}, outdated);

  expect([missing.flatMap(({ rows }) => rows).length, Object.values(outdated).flat().length]).toEqual([3, 3]);
  expect(wholeState(db)).toEqual(before);
});

it("refuses to clear inside a transaction, where the labels would be deleted with their images", () => {
  const db = openLibrary();

  expect(() => db.transaction(() => replace(db, []))).toThrow(expect.objectContaining({ code: "E_STATE" }));
});

it("gives partners the columns that their version knows", () => {
  const { connection } = openTestDb();
  const columnsOf = (table: string) =>
    connection.prepare("SELECT group_concat(name, ' ') FROM pragma_table_info(?)").pluck().get(table);

  expect([
    LAN_API_VERSION,
    Object.fromEntries(SNAPSHOT_TABLE_NAMES.map((table) => [table, columnsOf(table)])),
  ]).toEqual([3, COLUMNS_OF_VERSION_3]);
});

describe("an import", () => {
  const newStore = { table: "Stores", rows: [{ ID: 2, Name: "乙", code: "B" }] };
  const images = (...rows: unknown[]) => ({ table: "IMAGES", rows });
  const outside = "images.file_path 必须是图库内相对路径，收到";

  it("takes names in any case, and empty tables", () => {
    const db = openTestDb();

    replace(db, [newStore, { table: "images", rows: [] }]);

    expect(rowsOf(db, "stores")).toMatchObject([{ id: 2, name: "乙" }]);
  });

  it.each<[unknown, string]>([
    [{ table: "stores; DROP TABLE images", rows: [] }, "未知表 stores; DROP TABLE images"],
    [{ table: "settings", rows: [] }, "未知表 settings"],
    [{ table: "constructor", rows: [] }, "未知表 constructor"],
    [{ table: 42, rows: [] }, "未知表 42"],
    [{ table: "groups", rows: "text" }, "表 groups 的 rows 不是数组"],
    [{ table: "groups", rows: [{}] }, "表 groups 首行无列"],
    [{ table: "groups", rows: [null] }, "表 groups 首行无列"],
    [{ table: "groups", rows: [{ "id) VALUES (1) --": 1 }] }, "表 groups 含未知列 id) VALUES (1) --"],
    [images({ FILE_PATH: "/etc/passwd", file_path: "a.png" }), "表 IMAGES 含重复列 file_path"],
    [images({ file_path: "店A/品类B/图 1.jpg" }, { file_path: "../../a.jpg" }), `${outside} ../../a.jpg`],
    [images({ file_path: `/${"x".repeat(200)}` }), `${outside} /${"x".repeat(119)}`],
    [images({ id: 5 }), `${outside} undefined`],
    [images({ file_path: "a.png" }, "text"), "images 行不是对象"],
  ])("refuses %j and writes nothing", (payload, reason) => {
    const db = openTestDb();

    expect(() => replace(db, [newStore, payload as SnapshotTablePayload])).toThrow(
      expect.objectContaining({ code: "E_SNAPSHOT_TABLE", message: `快照导入拒绝：${reason}` }),
    );

    expect(rowsOf(db, "stores")).toEqual([]);
  });

  it.each<[string, SnapshotTablePayload]>([
    ["a duplicate key", { table: "stores", rows: [{ id: 2, name: "丙", code: "C" }] }],
    ["a list for a value", { table: "stores", rows: [{ name: ["丙", "C"], code: [] }] }],
  ])("is undone as a whole by %s", (_, payload) => {
    const db = openLibrary();
    const before = wholeState(db);

    expect(() => replace(db, [newStore, payload])).toThrow();

    expect(wholeState(db)).toEqual(before);
  });
});

describe("a replacement", () => {
  const hostStore = { table: "stores", rows: [{ id: 7, name: "主机", code: "H" }] };

  function replaceVectors(db: DbService, embedding = vectorOf(7).embedding): void {
    db.connection.exec("DELETE FROM vec_embeddings");
    insertRows(db, { vec_embeddings: [{ rowid: 7, embedding }] });
  }

  it("swaps tables and vectors, and keeps the labels of the images that went", () => {
    const db = openLibrary();

    db.replaceSnapshotData([hostStore], () => replaceVectors(db));

    expect(snapshotRows(db)).toMatchObject(hostStore.rows);
    expect(rowsOf(db, "vec_embeddings")).toMatchObject([{ rowid: 7 }]);
    expect(rowsOf(db, "image_labels")).toHaveLength(1);
    expect(localState(db).foreignKeys).toBe(1);
  });

  it.each<[RegExp, SnapshotTablePayload[], number]>([
    [/未知表/, [{ table: "labels", rows: [] }], 512],
    [/UNIQUE/, [hostStore], 512],
    [/Dimension mismatch/, [], 3],
  ])("leaves the library as it was after the failure %s", (failure, more, dimension) => {
    const db = openLibrary();
    const before = wholeState(db);

    expect(() =>
      db.replaceSnapshotData([hostStore, ...more], () => replaceVectors(db, new Float32Array(dimension))),
    ).toThrow(failure);

    expect(wholeState(db)).toEqual(before);
  });
});
