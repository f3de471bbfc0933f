import { cpSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { makeImage } from "@kit/images";
import { importFolder, makeLibrary, type Shop } from "@kit/library";
import { tempDir } from "@kit/temp";
import { beforeEach, expect, it } from "vitest";

let app: TestApp;
let shop: Shop;
let otherShop: Shop;

// The one design of "A_T_DOG" is deleted, but its code may still be on sale. Store B takes the higher ids,
// so that what is created anew does not get the id, and with it the counter, of what was deleted.
beforeEach(async () => {
  app = await startApp();
  const { shops, images } = await makeLibrary(app, { storeCodes: ["A", "B"], images: 1 });
  [shop, otherShop] = shops as [Shop, Shop];
  await app.request("images:delete", { ids: images.map(({ id }) => id) });
});

async function createGroup({ storeId, categoryId }: Omit<Shop["target"], "groupId">, code = "DOG") {
  const group = await app.request("groups:create", { storeId, categoryId, name: `新 ${code}`, code });
  return { storeId, categoryId, groupId: group.id };
}

async function createCategory(storeId: number) {
  const category = await app.request("categories:create", { storeId, name: "T恤", code: "T" });
  return { storeId, categoryId: category.id };
}

async function importDesign(target: Shop["target"]): Promise<string[]> {
  const folder = tempDir();
  await makeImage(join(folder, "new.png"), { seed: 99 });
  return (await importFolder(app, folder, { ...shop, target })).importedNames;
}

it("counts on in a group that takes the code of a deleted one", async () => {
  await app.request("groups:delete", { id: shop.group.id });

  expect(await importDesign(await createGroup(shop.target))).toEqual(["A_T_DOG_000002"]);
});

it("counts on in a group that was still unused when the other one of its code was deleted", async () => {
  const twin = await createGroup(shop.target);
  await app.request("groups:delete", { id: shop.group.id });

  expect(await importDesign(twin)).toEqual(["A_T_DOG_000002"]);
});

it("counts on in a category that takes the code of a deleted one", async () => {
  await app.request("categories:delete", { id: shop.category.id });

  const target = await createGroup(await createCategory(shop.store.id));

  expect(await importDesign(target)).toEqual(["A_T_DOG_000002"]);
});

it.each([
  ["DOG", "A_T_DOG_000002"],
  ["CAT", "A_T_CAT_000001"],
])("gives the group %s of a store that is set up again the code %s", async (groupCode, itemCode) => {
  await app.request("stores:delete", { id: shop.store.id });

  const store = await app.request("stores:create", { name: "重开的店" });
  const target = await createGroup(await createCategory(store.id), groupCode);

  expect(await importDesign(target)).toEqual([itemCode]);
});

it("gives no code again that was reused while the drive was away, once the database is a backup", async () => {
  await importDesign(shop.target);
  const imageIds = await app.request("images:list-ids", {});
  const { libraryRoot } = await app.request("settings:get");
  const { userData } = app;
  await app.stop();
  const backup = tempDir();
  cpSync(userData, backup, { recursive: true });

  renameSync(libraryRoot, `${libraryRoot}-away`);
  app = await startApp({ userData });
  const reuse = () => app.request("placements:reuse", { imageIds, ...otherShop.target });
  expect(await reuse()).toMatchObject({ codes: ["B_T_DOG_000001"] });
  await app.stop();
  renameSync(`${libraryRoot}-away`, libraryRoot);
  await (await startApp({ userData })).stop();

  app = await startApp({ userData: backup });
  expect(await reuse()).toMatchObject({ codes: ["B_T_DOG_000002"] });
});

it("gives no code again whose file was deleted by hand, once the database is a backup", async () => {
  const { libraryRoot } = await app.request("settings:get");
  const { userData } = app;
  await app.stop();
  const backup = tempDir();
  cpSync(userData, backup, { recursive: true });

  app = await startApp({ userData });
  expect(await importDesign(shop.target)).toEqual(["A_T_DOG_000002"]);
  rmSync(join(libraryRoot, "A"), { recursive: true });
  await app.stop();

  app = await startApp({ userData: backup });
  expect(await importDesign(shop.target)).toEqual(["A_T_DOG_000003"]);
});

it("refuses a choice that spans two stores", async () => {
  const otherStore = await app.request("stores:create", { name: "三店" });
  const elsewhere = await createGroup(await createCategory(otherStore.id));
  const mixed = { ...elsewhere, storeId: shop.store.id };

  await expect(importDesign(mixed)).rejects.toThrow("店铺/品类/分组不存在");
  await expect(createGroup(mixed, "CAT")).rejects.toThrow("品类不存在");
});
