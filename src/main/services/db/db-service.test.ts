/*
 * Runs `DbService` on real SQLite files in temporary folders, from opening and closing through
 * transactions and shared statements to the erasing rewrite. A test either prepares a folder
 * itself and calls `open`, or takes a database with given rows from `openTestDb`. Crashes are
 * imitated by copying the files of a database that is still open, because an orderly close would
 * leave no log to copy.
 */
import { spawnSync } from "node:child_process";
import { copyFileSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { afterTest } from "@kit/cleanup";
import { openTestDb, rowsOf } from "@kit/db";
import { tempDir } from "@kit/temp";
import { listFiles, readTree } from "@kit/tree";
import { AppError } from "@shared/errors";
import { describe, expect, it } from "vitest";
import { DB_FILE_NAME, DbService } from "./db-service";

function open(folder: string): DbService {
  const db = new DbService();
  // Registered before `init`, which some tests expect to throw; `close` simply returns when
  // nothing was opened.
  afterTest(() => db.close());
  db.init(folder);
  return db;
}

const addLabel = (db: DbService, name: string) =>
  db.connection.prepare("INSERT INTO labels (name) VALUES (?)").run(name);
const labelNames = (db: DbService) => rowsOf(db, "labels").map(({ name }) => name);

describe("opening", () => {
  it("makes the folder and a migrated database", () => {
    const folder = join(tempDir(), "not", "there");

    const db = open(folder);

    expect({
      path: db.path,
      dimension: db.vectorDimension(),
      pragmas: ["journal_mode", "foreign_keys", "busy_timeout"].map((name) =>
        db.connection.pragma(name, { simple: true }),
      ),
    }).toEqual({ path: join(folder, "gravomi.db"), dimension: 512, pragmas: ["wal", 1, 5000] });
  });

  // The first damage destroys the header itself. The other two keep the 100 bytes of SQLite's file
  // header, so the file still looks like a database and the fault shows only when its pages are
  // read.
  it.each<[string, (sound: Buffer) => Buffer]>([
    ["overwritten", (sound) => Buffer.alloc(sound.length, "damaged")],
    ["cut short", (sound) => sound.subarray(0, 8192)],
    ["damaged behind its header", (sound) => Buffer.from(sound).fill(0xff, 100)],
  ])("refuses a file that is %s and leaves it, and the log of a crash, unchanged", (_, damage) => {
    const crashed = openTestDb({ labels: [{ name: "only in the log" }] });
    const damaged = damage(readFileSync(crashed.path));

    for (const withLog of [false, true]) {
      const folder = tempDir();
      const path = join(folder, DB_FILE_NAME);
      writeFileSync(path, damaged);
      // The "-owner" file is not copied, so `mayOwnLog` has no number to compare and lets the pair
      // pass. The refusal must then come from SQLite's own finding.
      if (withLog) copyFileSync(`${crashed.path}-wal`, `${path}-wal`);

      expect(() => open(folder)).toThrow(/not a database|malformed/);

      expect(readFileSync(path).equals(damaged)).toBe(true);
      if (withLog) expect(readFileSync(`${path}-wal`).equals(readFileSync(`${crashed.path}-wal`))).toBe(true);
    }
  });

  it("leaves no log when it is closed after a list that was still being read", async () => {
    const folder = tempDir();
    const db = open(folder);
    addLabel(db, "just committed");
    // `labels` holds one row, so the join gives 1 × `last` rows: 5 for the first call. The size of
    // `last` sets how long the reading thread is busy.
    const countTo = (last: number) =>
      db.connection.readAside<number>(
        "WITH RECURSIVE n(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM n WHERE id < @last) SELECT count(*) FROM n, labels",
        { last },
        "value",
      );
    // The thread has started by then.
    expect(await countTo(5)).toEqual([5]);
    // Not awaited, so that the reading is still under way when `finishReads` is called.
    const reading = countTo(2_000_000);
    await setTimeout(50);

    await db.finishReads();
    db.close();

    // Closing folds in the log only as the last connection, hence the wait before it. The "-owner"
    // file is gone too, since `close` disclaims the log.
    expect(listFiles(folder)).toEqual([DB_FILE_NAME]);
    expect(await reading).toEqual([2_000_000]);
  });

  it("recovers what a killed process had committed", () => {
    const crashed = openTestDb({ labels: [{ name: "only in the log" }] });
    const folder = tempDir();
    // No await comes between the opening and this copy, so the checkpoint timer cannot empty the
    // log first.
    for (const suffix of ["", "-wal"])
      copyFileSync(crashed.path + suffix, join(folder, DB_FILE_NAME + suffix));

    expect(labelNames(open(folder))).toEqual(["only in the log"]);
  });

  it("refuses a backup that was put beside the log of a later crash, and says what to do", () => {
    const [folder, restored] = [tempDir(), tempDir()];
    const copyTo = (suffix: string) =>
      copyFileSync(join(folder, DB_FILE_NAME + suffix), join(restored, DB_FILE_NAME + suffix));
    const db = open(folder);
    addLabel(db, "in the backup");
    db.close();
    // Copied after the close, when the main file is complete by itself. The next `init` finds no
    // "-owner" file and draws a new number, so this copy carries the old number while the log
    // copied below belongs to the new one.
    copyTo("");
    db.init(folder);
    addLabel(db, "only in the log");
    copyTo("-wal");
    copyTo("-owner");
    const left = readTree(restored);

    expect(() => open(restored)).toThrow("把备份的整个数据文件夹放到原来的位置");

    expect(readTree(restored)).toEqual(left);
  });

  it("keeps other programs from taking the file for themselves", () => {
    const db = open(tempDir());
    // Closes the first connection and opens the same file again, so the lock is tested on a
    // reopened database.
    db.init(dirname(db.path));
    const driver = createRequire(import.meta.url).resolve("better-sqlite3");
    const script = `const db = new (require(process.argv[1]))(process.argv[2], { timeout: 0 });
      db.pragma("locking_mode = EXCLUSIVE");
      db.pragma("user_version");`;

    const { stderr } = spawnSync(process.execPath, ["-e", script, driver, db.path], { encoding: "utf8" });

    expect(stderr).toContain("database is locked");
  });

  it("soon has everything in the main file, which somebody may copy alone", async () => {
    const db = openTestDb({ labels: [{ name: "狗" }] });
    const copy = join(tempDir(), DB_FILE_NAME);

    // Takes about two seconds: the first tick only notes the change count, and the second finds it
    // unchanged and truncates the log to 0 bytes.
    await expect.poll(() => statSync(`${db.path}-wal`).size, { timeout: 10_000 }).toBe(0);
    copyFileSync(db.path, copy);

    expect(labelNames(open(dirname(copy)))).toEqual(["狗"]);
  });

  it("has no vector dimension without the vector table, or while closed", () => {
    const db = openTestDb();
    db.connection.exec("DROP TABLE vec_embeddings");

    // The missing table gives no definition to search, while the closed service throws inside the
    // method, which catches it.
    expect([db.vectorDimension(), new DbService().vectorDimension()]).toEqual([undefined, undefined]);
  });
});

describe("transactions", () => {
  const failure = new AppError("E_PARAM", "不行");
  const failAfterWriting = (db: DbService) =>
    db.transaction(() => {
      addLabel(db, "inner");
      throw failure;
    });

  it("undoes only the inner one when the outer one catches its error", () => {
    const db = openTestDb();

    const result = db.transaction(() => {
      addLabel(db, "outer");
      // The error is caught inside the outer function, so only the inner savepoint is rolled back.
      expect(() => failAfterWriting(db)).toThrow(failure);
      return "done";
    });

    expect([result, labelNames(db)]).toEqual(["done", ["outer"]]);
  });

  it("undoes both when nobody catches it", () => {
    const db = openTestDb();

    expect(() => db.transaction(() => [addLabel(db, "outer"), failAfterWriting(db)])).toThrow(failure);

    expect(labelNames(db)).toEqual([]);
  });
});

describe("statements of the same SQL text", () => {
  const sql = "SELECT name FROM labels ORDER BY id";
  const labels = [{ name: "狗" }, { name: "猫" }];

  it("keep their own row shape", () => {
    const { connection } = openTestDb({ labels });
    const statements = [
      connection.prepare(sql).pluck(),
      connection.prepare(sql).raw(),
      connection.prepare(sql),
    ];

    // Two rounds, because all three share one compiled statement: in the second, `pluck` must be
    // set again after the plain record read that ended the first.
    const rows = [...statements, ...statements].map((statement) => statement.get());

    expect(rows).toEqual(["狗", ["狗"], { name: "狗" }, "狗", ["狗"], { name: "狗" }]);
  });

  it("can run while one of them is being iterated", () => {
    const { connection } = openTestDb({ labels });

    // The running iteration keeps the shared statement busy, so the inner `all` compiles its own
    // and leaves the iteration's row shape alone.
    const pairs = Array.from(connection.prepare(sql).pluck().iterate(), (name) => [
      name,
      connection.prepare(sql).all(),
    ]);

    expect(pairs).toEqual([
      ["狗", labels],
      ["猫", labels],
    ]);
  });

  it("read the new database after a reopening", () => {
    // Made first, and so removed last: Windows cannot remove a database that is open.
    const otherFolder = tempDir();
    const db = openTestDb({ labels });
    expect(db.connection.prepare(sql).all()).toEqual(labels);

    db.init(otherFolder);

    // `connection` is asked for again, since `init` made a new one with an empty statement cache.
    expect(db.connection.prepare(sql).all()).toEqual([]);
  });
});

it("keeps every vector with its image when deleted content is erased", () => {
  // Each vector is filled with its own id, so one that moved to another image would show.
  const vector = (id: number) => ({ rowid: id, embedding: new Float32Array(512).fill(id) });
  // Vectors are stored in chunks of 1024; the first chunk is emptied so that the row ids have a gap.
  const db = openTestDb({ vec_embeddings: Array.from({ length: 1030 }, (_, index) => vector(index + 1)) });
  db.connection.exec("DELETE FROM vec_embeddings WHERE rowid <= 1024");
  const before = rowsOf(db, "vec_embeddings");

  db.eraseDeletedContent();

  expect(rowsOf(db, "vec_embeddings")).toEqual(before);
  // 1030 − 1024 leaves 6 rows; without this check, two empty lists would also count as equal.
  expect(before).toHaveLength(6);
});
