// A backup of the data folder that is put back beside a library that has grown since.

import { cpSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { makeImage } from "@kit/images";
import { importFolder, makeLibrary, type Shop, takeInventory } from "@kit/library";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";

async function importFiles(app: TestApp, shop: Shop, seeds: Record<string, number>) {
  const folder = tempDir();
  for (const [name, seed] of Object.entries(seeds)) await makeImage(join(folder, name), { seed });
  const { importedNames, failed } = await importFolder(app, folder, shop);
  expect(failed).toEqual([]);
  return importedNames;
}

function replaceFolder(folder: string, copy: string): void {
  rmSync(folder, { recursive: true });
  cpSync(copy, folder, { recursive: true });
}

it("gives out no code twice and changes none after a restored backup", async () => {
  const first = await startApp();
  const { userData } = first;
  const { shops, images } = await makeLibrary(first, { storeCodes: ["A", "B"], images: 2 });
  const [shop, other] = [shops[0], shops[1]!];
  await first.stop();
  // No tool can copy a socket.
  expect(readdirSync(userData)).not.toContain("instance.sock");
  const backup = tempDir();
  cpSync(userData, backup, { recursive: true });

  // Work goes on: of the codes 3 to 6, one ends in the trash, and the last has been purged.
  const later = await startApp({ userData });
  const laterSeeds = { "a.png": 11, "b.jpg": 12, "c.png": 13, "d.png": 14 };
  expect(await importFiles(later, shop, laterSeeds)).toHaveLength(4);
  await later.request("images:delete", { ids: [6] });
  await later.request("trash:purge", { all: true });
  await later.request("images:delete", { ids: [5] });
  const reuse = { imageIds: [images[0]!.id], ...other.target };
  expect(await later.request("placements:reuse", reuse)).toMatchObject({ codes: ["B_T_DOG_000001"] });
  await later.stop();

  replaceFolder(userData, backup);
  const restored = await startApp({ userData });
  expect(await restored.request("placements:reuse", reuse)).toMatchObject({ codes: ["B_T_DOG_000002"] });
  // "a.png" is still there under its code, only without a record.
  expect(await importFiles(restored, shop, { "a.png": 11, "new.jpg": 21 })).toEqual([
    "A_T_DOG_000003",
    "A_T_DOG_000007",
  ]);

  const { unregistered, missing, moved } = await takeInventory(restored);
  expect({ missing, moved, offered: unregistered.map(({ relPath }) => relPath) }).toEqual({
    missing: [],
    moved: [],
    offered: ["A/T/小狗/A_T_DOG_000004.jpg"],
  });
  const registerUnregistered = unregistered.map(({ relPath }) => relPath);
  const choices = { registerUnregistered, removeMissing: [], updateMoved: [] };
  expect(await restored.request("sync:apply", choices)).toMatchObject({ registered: 1, renamed: [] });
});
