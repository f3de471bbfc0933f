/*
 * Sends requests through the registered channels, so that the handlers are tested together with
 * the guard around writes. The first tests check which requests are refused while a task executes
 * or a host's copy is open. The later ones follow revealing a file and deleting covers that are no
 * longer used, with real files under the library root.
 */
import { hash } from "node:crypto";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { useRemoteLibrary } from "@kit/remote";
import { request } from "@kit/shell";
import { occupyLane } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { listFiles, writeTree } from "@kit/tree";
import { registerDemoIpc } from "@main/modules/demo";
import { dbService } from "@main/services/db";
import { beforeEach, expect, it } from "vitest";
import { registerGalleryIpc } from "./ipc";

/**
 * They are functions so that nothing is sent before the test has set up its state. The inputs are
 * minimal, since the refusal has to come before a handler looks at them. A new write channel is
 * covered only once it is listed here.
 */
const WRITES = [
  () => request("stores:create", { name: "店" }),
  () => request("stores:update", { id: 1 }),
  () => request("stores:delete", { id: 9 }),
  () => request("categories:create", { storeId: 1, name: "杯" }),
  () => request("categories:update", { id: 1 }),
  () => request("categories:delete", { id: 9 }),
  () => request("groups:create", { storeId: 1, categoryId: 1, name: "狗" }),
  () => request("groups:update", { id: 1 }),
  () => request("groups:delete", { id: 9 }),
  () => request("entity-prompts:create", { entityType: "store", entityId: 1, title: "一", content: "二" }),
  () => request("entity-prompts:update", { id: 1 }),
  () => request("entity-prompts:delete", { id: 1 }),
  () => request("images:update-meta", { ids: [1] }),
  () => request("images:replace", { id: 1, filePath: "a.png" }),
  () => request("images:import-meta-csv", {}),
  () => request("images:set-unavailable", { ids: [1], unavailable: true }),
  () => request("images:delete", { ids: [1] }),
  () => request("gallery:seed-demo"),
];

let root: string;

beforeEach(() => {
  root = useLibraryRoot();
  openTestDb({
    stores: [{ id: 1, logo_path: "_covers/stores/old.png" }],
    categories: [{ id: 1, sample_path: "_covers/categories/old.png" }],
    placements: [{ image_id: 1 }],
    images: [{ id: 1 }],
  });
  registerGalleryIpc();
  registerDemoIpc();
});

it.each<[string, string, () => unknown]>([
  ["while a task executes", "E_TASK_RUNNING", occupyLane],
  ["on a copy of a host's library", "E_REMOTE_READONLY", useRemoteLibrary],
])("%s, refuses every write and answers the reads", async (_, code, arrange) => {
  await arrange();

  // The source text of the function is the message, so a failure shows which request got through.
  for (const write of WRITES) await expect(write(), String(write)).rejects.toMatchObject({ code });

  expect(await request("stores:list")).toHaveLength(1);
  expect(await request("images:detail", { id: 1 })).toMatchObject({ unavailable: 0 });
  // The refused `entity-prompts:create` must have left no row behind.
  expect(rowsOf(dbService, "entity_prompts")).toEqual([]);
});

it("exports while a task executes", async () => {
  await occupyLane();

  // The image has no file on the disk, hence 0. What counts is that the request is answered and
  // not refused.
  expect(await request("images:export", { outputDir: tempDir(), ids: [1] })).toMatchObject({ exported: 0 });
});

it("does not reveal this machine's design for a host's record of the same path", async () => {
  writeTree(root, { "A/T/组1/A_T_000001.png": "own design" });
  // This first call succeeds, which shows that the file is there and that the later refusal comes
  // from comparing the hash.
  await request("images:reveal", { id: 1 });

  useRemoteLibrary(root);

  await expect(request("images:reveal", { id: 1 })).rejects.toMatchObject({ code: "E_FS_NOT_FOUND" });
});

it("looks for a host's picture on no server that only the host has named", async () => {
  writeTree(root, { "A/T/组1/A_T_000001.png": "design" });
  // With the right hash the check for the same design passes, so only the check of the server can
  // refuse the last call.
  dbService.connection.prepare("UPDATE images SET file_hash = ?").run(hash("sha256", "design"));
  useRemoteLibrary(root);
  await request("images:reveal", { id: 1 });

  // Here the same folder, on Windows a share.
  useRemoteLibrary(`/${root}`);

  await expect(request("images:reveal", { id: 1 })).rejects.toMatchObject({ code: "E_FS_NOT_FOUND" });
});

it("deletes a cover only once its store or category has let go of it", async () => {
  const covers = ["_covers/categories/old.png", "_covers/stores/new.png", "_covers/stores/old.png"];
  writeTree(root, Object.fromEntries(covers.map((path) => [path, ""])));

  await request("stores:update", { id: 1, name: "新" });
  // The refused deletion throws before the covers are compared, so the sample stays, as the logo
  // does after a mere change of name.
  await expect(request("categories:delete", { id: 1 })).rejects.toMatchObject({ code: "E_DB_HAS_IMAGES" });
  expect(listFiles(root)).toEqual(covers);

  await request("stores:update", { id: 1, logoPath: "_covers/stores/new.png" });
  await request("categories:update", { id: 1, samplePath: null });
  // The reply does not wait for the deletion of the file, so the folder has to be polled.
  await expect.poll(() => listFiles(root)).toEqual(["_covers/stores/new.png"]);

  await request("images:delete", { ids: [1] });
  // Afterwards the store has no logo path to read, which differs from the stored one, so its cover
  // goes too.
  await request("stores:delete", { id: 1 });
  await expect.poll(() => listFiles(root)).toEqual([]);
});
