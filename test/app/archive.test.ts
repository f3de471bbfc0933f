/*
 * Drives a running app through its request channels and compares the library on the disk byte by
 * byte. The first test follows one design through import, reuse, deletion and restoring. The
 * second kills the app in the middle of an import and starts it again on the same user data. Both
 * end with an inventory that must find files and records in agreement and no preview to repair.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { faultyDisk } from "@kit/faulty-disk";
import { makeImages } from "@kit/images";
import { importFolder, makeLibrary, takeInventory } from "@kit/library";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import type { SyncReport } from "@shared/types";
import sharp from "sharp";
import { expect, it } from "vitest";

const IN_ORDER = { missing: [], unregistered: [], moved: [], nonStandard: [] };

async function listImages(app: TestApp, scope = {}) {
  return (await app.request("images:list", { ...scope, sortBy: "seq", limit: 100, offset: 0 })).items;
}

/**
 * Settles only the files without a record. Missing and moved ones are left alone, so such a
 * difference would still show in a later inventory.
 */
function register(app: TestApp, { unregistered }: SyncReport) {
  const registerUnregistered = unregistered.map(({ relPath }) => relPath);
  return app.request("sync:apply", { registerUnregistered, removeMissing: [], updateMoved: [] });
}

/** The bytes of everything in the library but previews, sidecars and the program's notes, by path. */
function designsIn(root: string): Record<string, Buffer> {
  // The first three patterns match only at the start of a path relative to `root`, the last one at
  // the end of a file name in any folder.
  const files = listFiles(root).filter(
    (file) => !/^_thumbnails|^_proxy|^\.gravomi-library|\.meta\.json$/.test(file),
  );
  return Object.fromEntries(files.map((file) => [file, readFileSync(join(root, file))]));
}

it("keeps a design's code and bytes from its import through reuse, deletion and restoring", async () => {
  const app = await startApp();
  const options = { storeCodes: ["A", "B"], images: 1, imageOptions: { width: 800, height: 400 } };
  const { root, shops, images, sources } = await makeLibrary(app, options);
  const [home, other] = [shops[0].target, shops[1]!.target];
  const { id, thumbPath, fileHash } = images[0]!;
  const bytes = readFileSync(sources[0]!);
  const archived = { "A/T/小狗/A_T_DOG_000001.png": bytes };

  expect(designsIn(root)).toEqual(archived);
  // 800 × 400 scaled by 0.4 gives 320 × 160, so the preview keeps the 2:1 shape.
  expect(await sharp(readFileSync(thumbPath)).metadata()).toMatchObject({
    format: "webp",
    width: 320,
    height: 160,
  });

  // Reused in a second store, without a second file.
  await app.request("placements:reuse", { imageIds: [id], ...other });
  // The id and the number stay the same; only the store's prefix changes from A to B.
  expect(await listImages(app, other)).toMatchObject([
    { id, origin: "reuse", displayCode: "B_T_DOG_000001" },
  ]);
  expect(designsIn(root)).toEqual(archived);

  // Deleted: gone from both stores, whole in the trash.
  await app.request("images:delete", { ids: [id] });
  const trashed = (await app.request("trash:list", {})).entries[0]!;
  expect([await listImages(app, home), await listImages(app, other)]).toEqual([[], []]);
  // The trash entry's id is also the file's path in the library. As the only entry, it shows that
  // nothing stayed at the old place.
  expect(designsIn(root)).toEqual({ [trashed.id]: bytes });

  // Meanwhile its number is given to nobody else.
  const folder = tempDir();
  const [newcomer] = await makeImages(folder, 1, { seed: 2 });
  // A second design under number 1 would collide with the first one when that is restored.
  expect(await importFolder(app, folder, shops[0])).toMatchObject({ importedNames: ["A_T_DOG_000002"] });

  // Restored, found by the inventory, and registered under its old code.
  await app.request("trash:restore", { ids: [trashed.id] });
  expect(await register(app, await takeInventory(app))).toMatchObject({
    registered: 1,
    renamed: [],
    failed: [],
  });
  // The list is sorted by number, so the restored 000001 comes before the newcomer's 000002.
  const [restored] = await listImages(app, home);
  expect(restored).toMatchObject({ displayCode: "A_T_DOG_000001", fileHash, thumbPath });
  expect(designsIn(root)).toEqual({ ...archived, "A/T/小狗/A_T_DOG_000002.png": readFileSync(newcomer!) });
  expect(await takeInventory(app)).toMatchObject({ ...IN_ORDER, thumbsRepaired: 0 });
});

it("keeps the codes of what a killed import had archived, and goes on after its reserved numbers", async () => {
  // The crash is tied to the fourth file, so three designs are complete when the process dies.
  const killed = await startApp({ env: faultyDisk({ crashAt: "A_T_DOG_000004.png" }).env });
  const {
    root,
    shops: [shop],
  } = await makeLibrary(killed);
  const folder = tempDir();
  const sources = await makeImages(folder, 30);
  await killed.request("import:run", { folder, ...shop.target });
  // The next start uses the same user data, so the killed process must be gone first.
  await killed.exited;

  const app = await startApp({ userData: killed.userData });
  expect(await app.request("tasks:startup-interrupted")).toMatchObject([{ type: "import" }]);
  // The three archived images are recognised as duplicates, which leaves 27 of the 30 to import.
  expect(await importFolder(app, folder, shop)).toMatchObject({
    skippedDuplicate: 3,
    imported: 27,
    failed: [],
  });

  // The killed run had reserved 1 to 30. The first three images keep their numbers and the fourth
  // still gets 4, while the other 26 go on after the reserve: index 4 becomes 31 and index 29
  // becomes 56.
  const names = sources.map(
    (_, index) => `A_T_DOG_${String(index < 4 ? index + 1 : index + 27).padStart(6, "0")}`,
  );
  expect((await listImages(app, shop.target)).map(({ name }) => name)).toEqual(names);
  // Comparing the bytes under each name also catches two images that swapped their numbers, which
  // the list of names alone would not show.
  expect(designsIn(join(root, "A/T/小狗"))).toEqual(
    Object.fromEntries(sources.map((source, index) => [`${names[index]}.png`, readFileSync(source)])),
  );
  expect(await takeInventory(app)).toMatchObject({ ...IN_ORDER, thumbsRepaired: 0 });
});
