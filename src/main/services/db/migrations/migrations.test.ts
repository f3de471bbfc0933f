import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { tempDir } from "@kit/temp";
import type Database from "better-sqlite3";
import { describe, expect, it } from "vitest";
import { runMigrations } from "../migration-runner";
import { openDatabase } from "../open-database";
import { migrations } from "./index";
import { withoutForeignKeys } from "./migration";

type Db = Database.Database;

/** A database as the version left it that knew only the first `count` migrations. */
function databaseAfter(count: number, script = ""): Db {
  const db = openDatabase(join(tempDir(), "gravomi.db"), migrations.slice(0, count));
  afterTest(() => db.close());
  return db.exec(script);
}

function upgraded(db: Db): Db {
  runMigrations(db, migrations);
  return db;
}

const select = (db: Db, sql: string) => db.prepare<[], unknown[]>(sql).raw().all();
const ledger = (db: Db) => select(db, "SELECT version FROM schema_version ORDER BY rowid").flat();
const enforcesForeignKeys = (db: Db) => db.pragma("foreign_keys", { simple: true }) === 1;

/** Category 1 is used in stores 3 and 5, category 2 nowhere. Image 99 has been deleted. */
const FIRST_VERSION_LIBRARY = `
  INSERT INTO stores (id, name, code, logo_path) VALUES (2, '甲', 'A', '/a.png'), (3, '乙', 'B', NULL), (5, '丙', 'C', NULL);
  INSERT INTO categories (id, name, code, sample_path) VALUES (1, 'T恤', 'T', '/t.png'), (2, '杯子', 'M', NULL);
  INSERT INTO store_category_sizes VALUES (3, 1, 800, 600);
  INSERT INTO tags (id, store_id, category_id, name, code) VALUES (6, 3, 1, '狗', 'DOG'), (7, 5, 1, '猫', NULL);
  INSERT INTO images (
    id, store_id, category_id, tag_id, seq, name, original_filename, file_path, file_hash,
    width, height, format, size_bytes, imported_at
  ) VALUES
    (10, 3, 1, 6, 1, 'B_T_DOG_000001', 'a.png', 'B/T/狗/1.png', 'aa', 1, 1, 'png', 1, 'imported 10'),
    (11, 5, 1, 7, 4, 'C_T_000004', 'b.png', 'C/T/猫/4.png', 'bb', 1, 1, 'png', 1, 'imported 11');
  INSERT INTO usages (image_id, image_name, store_id, category_id, used_at) VALUES
    (10, 'old name', 3, 1, 'used at home'), (10, 'old name', 2, 2, 'used elsewhere'), (99, 'gone', 3, 1, 'used');
  INSERT INTO seq_counter VALUES (3, 1, 6, 9);
  INSERT INTO settings VALUES ('theme', 'dark');`;

describe("a library of the first version", () => {
  it("arrives whole", () => {
    const db = upgraded(databaseAfter(1, FIRST_VERSION_LIBRARY));

    expect({
      stores: select(db, "SELECT id, name, code, logo_path, remark FROM stores"),
      categories: select(db, "SELECT id, store_id, name, code, sample_path FROM categories"),
      groups: select(db, "SELECT id, store_id, category_id, name, code FROM groups"),
      sizes: select(db, "SELECT * FROM store_category_sizes"),
      images: select(db, "SELECT id, store_id, category_id, group_id FROM images ORDER BY id"),
      counters: select(db, "SELECT group_id, current_seq FROM seq_counter"),
      placements: select(db, "SELECT * FROM placements").map((row) => row.slice(1).join(" ")),
      riskMeta: select(db, "SELECT * FROM risk_library_meta"),
    }).toEqual({
      stores: [
        [2, "甲", "A", "/a.png", null],
        [3, "乙", "B", null, null],
        [5, "丙", "C", null, null],
      ],
      categories: [
        [1, 3, "T恤", "T", "/t.png"],
        [2, 2, "杯子", "M", null],
      ],
      groups: [
        [6, 3, 1, "狗", "DOG"],
        [7, 5, 1, "猫", null],
      ],
      sizes: [[3, 1, 800, 600, 0, 0, 0, 0, "mirror", null, null, null]],
      images: [
        [10, 3, 1, 6],
        [11, 5, 1, 7],
      ],
      counters: [[6, 9]],
      placements: [
        "10 B_T_DOG_000001 3 1 6 1 B_T_DOG_000001 import active  used at home",
        "10 B_T_DOG_000001 2 2 6 1 B_T_DOG_000001 import active  used elsewhere",
        "11 C_T_000004 5 1 7 4 C_T_000004 import active  imported 11",
      ],
      riskMeta: [["revision", "1"]],
    });
  });

  it("is sound after every single step, with foreign keys on", () => {
    const db = databaseAfter(1, FIRST_VERSION_LIBRARY);

    for (let count = 2; count <= migrations.length; count++) {
      const known = migrations.slice(0, count);
      runMigrations(db, known);
      expect([ledger(db), enforcesForeignKeys(db), db.pragma("foreign_key_check")]).toEqual([
        known.map(({ version }) => version),
        true,
        [],
      ]);
    }
  });
});

describe("rows that later versions wrote", () => {
  function libraryAfter(count: number, script: string): Db {
    const db = databaseAfter(1, FIRST_VERSION_LIBRARY);
    runMigrations(db, migrations.slice(0, count));
    return db.exec(script);
  }

  it("keep their remarks and labels while stores and categories are rebuilt", () => {
    const db = libraryAfter(
      10,
      `UPDATE stores SET remark = '店' WHERE id = 3; UPDATE categories SET remark = '类' WHERE id = 1;
       INSERT INTO labels (id, name) VALUES (1, '狗'); INSERT INTO image_labels (image_id, label_id) VALUES (10, 1)`,
    );

    expect(
      select(
        upgraded(db),
        `SELECT s.remark, c.remark, l.label_id FROM image_labels l JOIN images i ON i.id = l.image_id
         JOIN stores s ON s.id = i.store_id JOIN categories c ON c.id = i.category_id`,
      ),
    ).toEqual([["店", "类", 1]]);
  });

  it("become prompts of their category", () => {
    const db = libraryAfter(18, "INSERT INTO category_prompts VALUES (4, 2, '标题', '内容', 3, 'created')");

    expect(select(upgraded(db), "SELECT * FROM entity_prompts")).toEqual([
      [4, 2, "标题", "内容", 3, "created", "category"],
    ]);
  });

  it("become orphans where the image is gone, even when the group is gone too", () => {
    const db = libraryAfter(
      21,
      `PRAGMA foreign_keys = OFF; DELETE FROM images WHERE id = 11; DELETE FROM groups WHERE id = 7;
       PRAGMA foreign_keys = ON`,
    );

    expect(select(upgraded(db), "SELECT id, image_id, status, orphaned_at FROM placements")).toEqual([
      [1, 10, "active", null],
      [2, 10, "active", null],
      [3, 11, "orphan", expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)],
    ]);
  });

  it("keep every value of a risk entry, and harmless ones without an image become negative samples", () => {
    const db = databaseAfter(
      9,
      `INSERT INTO risk_entries VALUES
       (1, 'temu', 'font', 't', 'd', 'p', '/i', '/o', 'sha', 'ph', '["k"]', 'ref', 'pid', 'ok', 'created')`,
    );
    const before = db.prepare<[], object>("SELECT * FROM risk_entries").get();
    runMigrations(db, migrations.slice(0, 19));
    db.exec(`INSERT INTO risk_entries (title, verdict, image_path)
             VALUES ('a', 'normal', NULL), ('b', 'normal', '/b'), ('c', 'suspect', NULL)`);

    expect(upgraded(db).prepare("SELECT * FROM risk_entries").all()).toMatchObject([
      { ...before, verdict: "violation", score: null, kind: "image", enabled: 1 },
      { kind: "negative" },
      { kind: "image" },
      { kind: "image" },
    ]);
  });

  it("switch off what a review added by mistake, and nothing that is still held for a risk", () => {
    const db = databaseAfter(
      27,
      `INSERT INTO infringement_results (file_path, sha256, conclusion, review)
       VALUES ('/a', 'a', 'high', 'safe'), ('/b', 'b', 'high', 'risk');
       INSERT INTO risk_entries (id, source, title) VALUES (1, 'manual', 'a'), (2, 'manual', 'b'), (3, 'temu', 'c');
       INSERT INTO risk_review_events (sha256, old_review, new_review, source, entry_ids_json) VALUES
         ('a', 'unreviewed', 'risk', 'single', '[1,3]'), ('b', 'unreviewed', 'risk', 'single', '[2]'),
         ('a', 'risk', 'safe', 'single', '[]')`,
    );

    expect(select(upgraded(db), "SELECT id, enabled FROM risk_entries")).toEqual([
      [1, 0],
      [2, 1],
      [3, 1],
    ]);
  });

  const keyword = '{"source":"keyword","label":"迪士尼","entryId":4,"description":"命中"}';
  const vector = '{"source":"vector","score":0.93}';
  const signal =
    '{"type":"keyword","label":"迪士尼","category":null,"entryId":4,"entryTitle":null,"entryImage":null,"detail":"命中"}';

  it.each([
    ["low", 0, "[]", ["none", "none", "[]", "[]"]],
    ["high", 1, `[${vector}]`, ["high", "cloud_only", `[${vector}]`, "[]"]],
    ["safe", 0, `[${keyword},${vector},{"label":"x"}]`, ["none", "none", `[${vector}]`, `[${signal}]`]],
    ["medium", 0, `[${keyword}]`, ["medium", "none", "[]", "[]"]],
    ["low", 0, `[${keyword},`, ["none", "none", `[${keyword},`, "[]"]],
  ])(
    "turn the verdict %s (cloud: %i) with %s into a conclusion",
    (verdict, cloudCalled, findings, expected) => {
      const db = databaseAfter(19);
      db.prepare(`
      INSERT INTO infringement_results (file_path, sha256, review, verdict, cloud_called, findings_json)
      VALUES ('/a.png', 'aa', 'risk', ?, ?, ?)`).run(verdict, cloudCalled, findings);

      expect(
        select(
          upgraded(db),
          "SELECT review, conclusion, coverage, findings_json, signals_json FROM infringement_results",
        ),
      ).toEqual([["risk", ...expected]]);
    },
  );
});

describe("the runner", () => {
  it("applies only what the ledger lacks and leaves unknown ledger rows alone", () => {
    const db = databaseAfter(
      23,
      `DROP TABLE task_runs; DELETE FROM schema_version WHERE version = '0015_task_runs';
       INSERT INTO schema_version (version) VALUES ('0099_future')`,
    );

    expect(ledger(upgraded(db)).slice(21, 24)).toEqual([
      "0023_category_bleed",
      "0099_future",
      "0015_task_runs",
    ]);
    expect(select(db, "SELECT * FROM task_runs")).toEqual([]);
  });

  const halfway = {
    version: "0002_broken",
    sql: "DELETE FROM settings; DROP TABLE usages; SELECT nonsense;",
  };

  it.each([
    ["an ordinary", halfway],
    ["a raw", withoutForeignKeys(halfway)],
  ])("leaves everything as it was when %s migration fails halfway", (_, broken) => {
    const db = databaseAfter(1, FIRST_VERSION_LIBRARY);
    const before = db.serialize();

    expect(() => runMigrations(db, [broken, ...migrations])).toThrow("no such column: nonsense");

    expect([db.serialize().equals(before), db.inTransaction, enforcesForeignKeys(db)]).toEqual([
      true,
      false,
      true,
    ]);
  });

  it("keeps the migrations before one that fails, and goes on from there once the cause is gone", () => {
    const db = databaseAfter(1, "INSERT INTO categories (name, code) VALUES ('无店', 'T')");

    expect(() => upgraded(db)).toThrow(/NOT NULL/);
    expect(ledger(db)).toEqual(["0001_init", "0002_vec"]);

    db.exec("INSERT INTO stores (id, name, code) VALUES (8, '甲', 'A')");
    expect(select(upgraded(db), "SELECT store_id FROM categories")).toEqual([[8]]);
  });
});
