import type { Category, Group, ImageListItem, ImportSummary, Store, SyncReport } from "@shared/types";
import type { TestApp } from "./app";
import { type ImageSetOptions, makeImages } from "./images";
import { tempDir } from "./temp";

export interface LibraryOptions {
  /** One store for each code, each with the category "T" and the group "DOG". */
  storeCodes?: string[];
  /** How many pictures are archived in the first store. */
  images?: number;
  imageOptions?: ImageSetOptions;
}

export interface Shop {
  store: Store;
  category: Category;
  group: Group;
  /** The three ids, as the import and the reuse take them. */
  target: { storeId: number; categoryId: number; groupId: number };
}

export interface Library {
  root: string;
  shops: [Shop, ...Shop[]];
  /** In the order of their item codes. */
  images: ImageListItem[];
  /** The files from which the images were archived, in the same order. */
  sources: string[];
}

/** Builds a library through the real channels, and marks the onboarding as done. */
export async function makeLibrary(app: TestApp, options: LibraryOptions = {}): Promise<Library> {
  const { storeCodes: [firstCode = "A", ...otherCodes] = [], images: count = 0, imageOptions } = options;
  const root = tempDir();
  await app.request("settings:set", { libraryRoot: root });
  await app.request("first-run:complete-onboarding", {});

  const shops: Library["shops"] = [await makeShop(app, firstCode)];
  for (const code of otherCodes) shops.push(await makeShop(app, code));
  if (count === 0) return { root, shops, images: [], sources: [] };

  const folder = tempDir();
  const sources = await makeImages(folder, count, imageOptions);
  await importFolder(app, folder, shops[0]);
  const { items } = await app.request("images:list", { ...shops[0].target, limit: count, offset: 0 });
  return { root, shops, sources, images: items.toSorted((a, b) => a.id - b.id) };
}

/** Runs an import to its end. */
export async function importFolder(app: TestApp, folder: string, { target }: Shop): Promise<ImportSummary> {
  const { taskId } = await app.request("import:run", { folder, ...target });
  const { status, error, result } = await app.waitForTask<ImportSummary>(taskId);
  if (!result) throw new Error(`The import ended as ${status}: ${error}`);
  return result;
}

async function makeShop(app: TestApp, code: string): Promise<Shop> {
  const store = await app.request("stores:create", { name: `店铺 ${code}`, code });
  const storeId = store.id;
  const category = await app.request("categories:create", { storeId, name: "T恤", code: "T" });
  const categoryId = category.id;
  const group = await app.request("groups:create", { storeId, categoryId, name: "小狗", code: "DOG" });
  return { store, category, group, target: { storeId, categoryId, groupId: group.id } };
}

export async function takeInventory(app: TestApp): Promise<SyncReport> {
  const { taskId } = await app.request("sync:full-scan");
  return (await app.waitForTask<SyncReport>(taskId)).result!;
}
