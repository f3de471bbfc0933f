import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import * as fs from "node:fs/promises";
import { join } from "node:path";
import { insertRows, rowsOf, useLibraryRoot } from "@kit/db";
import { fillDiskDuringNextWrite } from "@kit/full-disk";
import { backupFiles, forgetConnectionState, hostLibrary, usePartner, wholeLibrary } from "@kit/partner";
import { request, testShell } from "@kit/shell";
import { serveStandIn } from "@kit/stand-in-host";
import { gate, occupyLane } from "@kit/tasks";
import { systemError, writeTree } from "@kit/tree";
import { randomVector } from "@kit/vectors";
import { ImportTask } from "@main/modules/import";
import { encodeSnapshot } from "@main/server-host/encode-snapshot";
import { assertLocalLibrary, status } from "@main/services/connection-state";
import { dbService } from "@main/services/db";
import { getLibraryGeneration } from "@main/services/library-generation";
import { taskManager } from "@main/services/task";
import type { ServerAppDeps } from "@server/index";
import { SNAPSHOT_TABLE_NAMES } from "@shared/api";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { initRemoteConnection, recallHostCopy } from "./index";

// With `spy`, the functions keep their real behaviour but can be overridden one by one; the
// exports of a built-in module could not be replaced otherwise.
vi.mock("node:fs/promises", { spy: true });

/**
 * backup.ts keeps these two names to itself, so they are spelt out again here and have to change
 * together with it.
 */
const BACKUP = "local-data-backup.json";
const MARKER = "local-data-restore.pending";
const pathOf = (name: string) => join(testShell().info.userDataDir, name);
const storeNames = () => rowsOf(dbService, "stores").map(({ name }) => name);

let host: Awaited<ReturnType<typeof serveStandIn>>;
let own: ReturnType<typeof wholeLibrary>;

// The reset comes first, or an override that a test has left behind, such as an `rm` that fails,
// would reach into the next one. `own` can be recorded only once the partner's rows are in.
beforeEach(async () => {
  vi.resetAllMocks();
  // Each snapshot table gets one row, and the later keys replace that row where a test needs known
  // ids. The note holds a quote, brackets, a comma, a backslash, a line break and a character of
  // two UTF-16 units: what a reader that takes JSON in pieces could mistake for structure or cut
  // in two.
  usePartner({
    ...Object.fromEntries(SNAPSHOT_TABLE_NAMES.map((table) => [table, [{}]])),
    images: [{ id: 1, note: '小狗 "],\\\n😀' }, { id: 2 }],
    image_labels: [{ image_id: 2 }],
    label_negative_examples: [{ image_id: 1 }],
    vec_embeddings: [1, 2].map((rowid) => ({ rowid, embedding: randomVector(rowid) })),
  });
  own = wholeLibrary();
  host = await serveStandIn(hostLibrary("主机"));
});

const connect = () => request("remote:connect", host.address);

/**
 * Drops what is known in memory, then goes through the start again on the same database and
 * folder. It returns before a new connection has been made; settledMode() waits for that.
 */
async function restart(): Promise<void> {
  forgetConnectionState();
  recallHostCopy();
  await initRemoteConnection();
}

/** After a restart: the mode in which the machine ends up. */
async function settledMode(): Promise<string> {
  await expect.poll(() => status().mode).not.toBe("disconnected");
  return status().mode;
}

/**
 * The rules are off just for `sql` and on again for whatever the test does next. SQLite ignores a
 * change of `foreign_keys` inside a transaction, so this must run outside one.
 */
function breakRules(sql: string): void {
  dbService.connection.exec(`PRAGMA foreign_keys = OFF; PRAGMA ignore_check_constraints = ON; ${sql};
    PRAGMA foreign_keys = ON; PRAGMA ignore_check_constraints = OFF`);
}

it("holds the host's copy while connected, and the own library, exactly as it was, afterwards", async () => {
  // A reference to a shop that does not exist has to survive the round trip too: a restore that
  // insisted on foreign keys would fail on a library that was usable before.
  breakRules("UPDATE placements SET store_id = 404");
  own = wholeLibrary();
  const generation = getLibraryGeneration();

  await connect();
  const backup = readFileSync(pathOf(BACKUP), "utf8");
  expect([storeNames(), rowsOf(dbService, "images")]).toEqual([["主机"], []]);
  // The host's vectors have the ids 1 and 9, the partner's had 1 and 2: a 2 here would be a
  // remnant of the own library.
  expect(rowsOf(dbService, "vec_embeddings").map(({ rowid }) => rowid)).toEqual([1, 9]);
  // Parsed and written again in one go, the text must come out the same, which shows that writing
  // it in pieces adds and loses nothing.
  expect(backup).toBe(JSON.stringify(JSON.parse(backup)));
  expect(backup).toMatch(
    /^\{"version":1,"savedAt":"[^"]+Z","tables":\{"stores":\[.*\]\},"vectors":\[\{"imageId":1,"embedding":"/,
  );

  // By now the tables hold a host's copy. If a refresh, a reconnect or a change of host wrote the
  // backup anew, that copy would take the place of the partner's own data.
  await request("remote:refresh-snapshot");
  await request("remote:reconnect");
  await request("remote:connect", (await serveStandIn(hostLibrary("另一台"))).address);
  expect([storeNames(), readFileSync(pathOf(BACKUP), "utf8")]).toEqual([["另一台"], backup]);

  await request("remote:disconnect");
  expect([wholeLibrary(), backupFiles(), getLibraryGeneration()]).toEqual([own, [], generation]);
});

describe("a connect that fails", () => {
  const foreignTable: Partial<ServerAppDeps> = {
    // The import refuses this row for its column `evil`.
    exportDbSnapshot: () => encodeSnapshot({ stores: [{ id: 1, evil: 1 }] }),
  };

  // The first four cases end in the catch of backupLocalData, which turns any failure into
  // E_REMOTE_BACKUP_FAILED. Three of them are libraries that could be read now but not be brought
  // back unchanged, so they have to be refused while they are still in the tables.
  it.each<[string, string, () => unknown]>([
    ["a full disk", "E_REMOTE_BACKUP_FAILED", fillDiskDuringNextWrite],
    [
      "a path that no restore would take",
      "E_REMOTE_BACKUP_FAILED",
      () => breakRules("UPDATE images SET file_path = '/' || id"),
    ],
    ["a row that breaks a rule", "E_REMOTE_BACKUP_FAILED", () => breakRules("UPDATE stores SET code = '1'")],
    [
      "a value that JSON would garble",
      "E_REMOTE_BACKUP_FAILED",
      () => breakRules("UPDATE images SET note = x'00'"),
    ],
    ["a running task", "E_TASK_RUNNING", occupyLane],
    ["rows that are refused", "E_SNAPSHOT_TABLE", () => Object.assign(host.deps, foreignTable)],
    ["a vector that is refused", "E_PARAM", () => Object.assign(host.deps, hostLibrary("主机", [-1]))],
    [
      "another dimension",
      "E_SNAPSHOT_VEC",
      () => Object.assign(host.deps, hostLibrary("主机", [1], new Float32Array(3))),
    ],
    [
      "a token that cannot be stored",
      "E_STATE",
      () => Object.assign(testShell(), { secretsAvailable: false }),
    ],
  ])("for %s changes nothing", async (_, code, arrange) => {
    await arrange();
    // Some arrangements alter rows themselves, so the state to be kept is the one after them.
    own = wholeLibrary();

    await expect(connect()).rejects.toMatchObject({ code });

    expect([wholeLibrary(), backupFiles()]).toEqual([own, []]);
    // The error goes to the caller who asked for the connection; the status shows a plain local
    // library, as if nobody had tried.
    expect(await request("remote:status")).toEqual({
      mode: "local",
      baseUrl: null,
      serverInfo: null,
      error: null,
    });
    // The tables must not be left marked as a host's copy either, or the user could archive
    // nothing more.
    expect(assertLocalLibrary).not.toThrow();
  });
});

it("lets nothing be written between the backup and the overwrite", async () => {
  const [backingUp, goOn] = [gate(), gate()];
  // The override counts for one call, so the `fs.rename` inside it is the real one. At this point
  // the rows have been exported but not yet overwritten: a write now would be in no backup and
  // would be lost.
  vi.mocked(fs.rename).mockImplementationOnce(async (from, to) => {
    backingUp.open();
    await goOn.opened;
    await fs.rename(from, to);
  });
  const connecting = connect();
  await backingUp.opened;

  // Exclusive work is turned away at once, while a submitted task may wait. When its turn comes
  // the library belongs to the host, so it fails then.
  await expect(taskManager.runExclusively(() => {})).rejects.toMatchObject({ code: "E_TASK_RUNNING" });
  const queued = taskManager.submit(new ImportTask({ folder: "", storeId: 1, categoryId: 1, groupId: 1 }));
  goOn.open();

  await connecting;
  await expect(queued.promise).rejects.toMatchObject({ code: "E_REMOTE_READONLY" });
});

it("drops a pull that is under way when the partner leaves", async () => {
  await connect();
  const [pulling, goOn] = [gate(), gate()];
  host.deps.exportDbSnapshot = () => {
    pulling.open();
    return goOn.opened.then(() => hostLibrary("迟到").exportDbSnapshot());
  };
  const pulls = [request("remote:refresh-snapshot"), request("remote:reconnect")];
  await pulling.opened;

  // The disconnect is awaited while the host's answer is still held back, so leaving cannot depend
  // on it. The answer that comes afterwards must not reach the restored tables, and both pulls
  // must end without an error.
  await request("remote:disconnect");
  goOn.open();
  await Promise.all(pulls);

  expect([wholeLibrary(), backupFiles()]).toEqual([own, []]);
});

// removeFiles deletes the marker before the backup. If the marker is locked, it stops there and
// both stay; if the backup is locked, the marker has gone already.
it.each([
  ["the marker and the backup", MARKER, [BACKUP, MARKER]],
  ["the backup", BACKUP, [BACKUP]],
])("never acts on %s that a finished restore could not delete", async (_, locked, left) => {
  await connect();
  // The other paths are deleted with `rmSync`, since `fs.rm` is this very override and would call
  // itself.
  vi.mocked(fs.rm).mockImplementation(async (path) => {
    if (path === pathOf(locked)) throw systemError("EBUSY");
    rmSync(path, { force: true });
  });
  await request("remote:disconnect");
  // Image 3 is archived after the restore, so the old backup lacks it. Importing that file once
  // more would wipe the image.
  insertRows(dbService, { images: [{ id: 3 }] });
  own = wholeLibrary();

  await restart();
  await expect(connect()).rejects.toMatchObject({ code: "E_REMOTE_BACKUP_FAILED" });
  expect([wholeLibrary(), backupFiles()]).toEqual([own, left]);
  // The file is there, but its id equals what the tables are marked to hold, so it is not offered
  // for a restore.
  expect(await request("remote:backup-status")).toEqual({ available: false, savedAt: null });

  // `rm` works again. The connect can now clear the leftovers and write a new backup, which
  // includes image 3.
  vi.resetAllMocks();
  await connect();
  await request("remote:disconnect");
  expect([wholeLibrary(), backupFiles()]).toEqual([own, []]);
});

it("keeps a backup that cannot be read, and lets nothing be archived that its restore would wipe", async () => {
  await connect();
  const backup = readFileSync(pathOf(BACKUP), "utf8");
  // Without its last two characters the JSON never closes. The start of the file, from which its
  // id is made, stays as it was.
  writeFileSync(pathOf(BACKUP), backup.slice(0, -2));
  await expect(request("remote:restore-backup")).rejects.toMatchObject({ code: "E_STATE" });

  await expect(request("remote:disconnect")).rejects.toThrow(`备份文件保留于 ${pathOf(BACKUP)}`);
  // The host's records are gone although the restore failed: another shop's data must not pass for
  // the partner's.
  expect([storeNames(), backupFiles()]).toEqual([[], [BACKUP, MARKER]]);
  const failed = { mode: "local", error: expect.stringContaining("本机数据恢复失败") };
  expect(testShell().events.at(-1)).toMatchObject({ channel: "remote:changed", payload: failed });
  // The mode is local, yet writing stays barred. The restore that is still owed replaces the whole
  // library, and with it anything archived until then.
  expect(assertLocalLibrary).toThrow("本机数据尚未恢复");

  await restart();
  expect(assertLocalLibrary).toThrow("本机数据尚未恢复");
  expect(await request("remote:status")).toMatchObject(failed);
  expect(await request("remote:backup-status")).toEqual({ available: true, savedAt: expect.any(String) });

  writeFileSync(pathOf(BACKUP), backup);
  await request("remote:restore-backup");
  await expect(request("remote:restore-backup")).rejects.toMatchObject({ code: "E_NOT_FOUND" });
  await restart();
  expect([wholeLibrary(), backupFiles()]).toEqual([own, []]);
});

// The tables are not marked as a host's copy, so a restore that fails on the unreadable file
// leaves them alone. Connecting must then refuse: the existing backup would be kept as it is, and
// the present rows would be in none.
it("does not connect over what an older version has archived since its restore failed", async () => {
  for (const name of [BACKUP, MARKER]) writeFileSync(pathOf(name), "{");
  await restart();

  await expect(connect()).rejects.toMatchObject({ code: "E_REMOTE_BACKUP_FAILED" });

  expect([wholeLibrary(), backupFiles()]).toEqual([own, [BACKUP, MARKER]]);
});

describe("the next start", () => {
  it("connects again", async () => {
    await connect();
    Object.assign(host.deps, hostLibrary("改名"));

    await restart();
    expect(await request("remote:status")).toMatchObject({ mode: "disconnected", serverInfo: null });

    // The array is evaluated from left to right, so the names are read after the mode has settled.
    expect([await settledMode(), storeNames()]).toEqual(["remote", ["改名"]]);
  });

  it("keeps the backup of a connection that an older version has made", async () => {
    await connect();
    // Without this setting nothing tells what the tables hold. The backup must then count as still
    // needed, not as a leftover.
    dbService.connection.exec("DELETE FROM settings WHERE key = 'library_tables_hold'");
    dbService.close();
    dbService.init(testShell().info.userDataDir);

    await restart();
    await request("remote:disconnect");

    expect([wholeLibrary(), backupFiles()]).toEqual([own, []]);
  });

  it("lets the user leave a host whose answer never ends", async () => {
    await connect();
    // The gate proves that the start has already asked the host, so the disconnect really meets a
    // pending answer.
    const asked = gate();
    Object.assign(host.deps, {
      exportDbSnapshot: () => {
        asked.open();
        return new Promise(() => {});
      },
    });

    await restart();
    await asked.opened;
    await request("remote:disconnect");
    expect([wholeLibrary(), (await request("remote:status")).mode]).toEqual([own, "local"]);
  });

  it("sees at once who has opened its library meanwhile", async () => {
    const root = useLibraryRoot();
    await connect();
    // The mark appears after the connect, so leaving has to look into the library folder again
    // instead of relying on what it knew before.
    const mark = JSON.stringify({ computer: "店长", time: Date.now() });
    writeTree(root, { ".gravomi-library/open-0123456789ab.json": mark });

    await request("remote:disconnect");

    expect(assertLocalLibrary).toThrow("图库正在电脑「店长」上使用");
  });

  it("lets go of the host while a task still runs", async () => {
    await connect();
    // The same occupied lane makes a connect fail with E_TASK_RUNNING; a disconnect has to go
    // through.
    await occupyLane();

    await request("remote:disconnect");

    expect([wholeLibrary(), (await request("remote:status")).mode]).toEqual([own, "local"]);
  });

  it("restores when the host is away, and opens no page before", async () => {
    await connect();
    await host.stop();
    const modes: string[] = [];
    // importBackup starts by writing the marker, so this records the mode at the moment the
    // restore begins. The override writes nothing, and the restore has to manage without a marker.
    vi.mocked(fs.writeFile).mockImplementationOnce(async () => void modes.push(status().mode));

    await restart();
    modes.push(await settledMode());

    expect([wholeLibrary(), backupFiles(), modes]).toEqual([own, [], ["disconnected", "local"]]);
    expect(status().error).toBe("上次连接的主机不可达，已切回本机模式：无法连接主机（检查地址与网络）");
    // The message belongs to the start that fell back. The next one finds nothing to restore and
    // no host to miss.
    await restart();
    expect(status()).toMatchObject({ mode: "local", error: null });
  });

  it("shows nothing of a host that the user has left while its library came in", async () => {
    await connect();
    const [importing, goOn] = [gate(), gate()];
    // Bound before the spy is set, so that the replacement can still call the real method.
    const findChanges = dbService.findSnapshotChanges.bind(dbService);
    vi.spyOn(dbService, "findSnapshotChanges").mockImplementationOnce(async (tables) => {
      importing.open();
      await goOn.opened;
      return findChanges(tables);
    });
    await restart();
    await importing.opened;
    const { length } = testShell().events;

    // Awaited only after the gate has opened: a disconnect that queues behind the import would
    // otherwise never end.
    const leaving = request("remote:disconnect");
    goOn.open();
    await leaving;

    // Counts from the events before the leaving. One without a mode would show up as undefined, so
    // this also rules out a notice that the library was refreshed.
    const modes = testShell()
      .events.slice(length)
      .map(({ payload }) => Object(payload).mode);
    expect([wholeLibrary(), modes]).toEqual([own, ["local"]]);
  });

  // An empty marker is enough, because its presence counts and not its content. Both cases are
  // arranged after the connect, and the mode is read without polling: no answer of the host is
  // waited for.
  it.each<[string, () => unknown]>([
    ["a restore is pending", () => writeFileSync(pathOf(MARKER), "")],
    ["the token cannot be read", () => Object.assign(testShell(), { secretsAvailable: false })],
  ])("restores without asking the host when %s", async (_, arrange) => {
    await connect();
    arrange();

    await restart();

    expect([wholeLibrary(), backupFiles(), (await request("remote:status")).mode]).toEqual([
      own,
      [],
      "local",
    ]);
  });

  it.each([MARKER, BACKUP])("keeps the library when %s is a folder", async (name) => {
    mkdirSync(pathOf(name));

    await restart();

    expect([wholeLibrary(), (await request("remote:status")).error]).toEqual([own, null]);
    // Whether this succeeds depends on the name: a file cannot be renamed onto a folder, whereas a
    // folder in the marker's place is simply passed over. Either way the library and the folder
    // must outlast it.
    await connect().catch(() => {});
    await request("remote:disconnect");
    expect([wholeLibrary(), backupFiles()]).toEqual([own, [name]]);
  });

  it("empties the copy when there is a marker and no backup", async () => {
    await connect();
    rmSync(pathOf(BACKUP));
    await request("remote:refresh-snapshot");
    // A backup made now would hold the host's rows and later be restored as the partner's own.
    expect(existsSync(pathOf(BACKUP))).toBe(false);
    writeFileSync(pathOf(MARKER), "");

    await restart();

    // Empty tables are right here: what they held was the host's, and there is nothing to put in
    // its place.
    expect([storeNames(), rowsOf(dbService, "vec_embeddings"), backupFiles()]).toEqual([[], [], []]);
    expect(assertLocalLibrary).not.toThrow();
  });
});
