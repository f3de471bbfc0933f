import { existsSync, readFileSync, renameSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { makeImage } from "@kit/images";
import { loggedMessages } from "@kit/log";
import { installTinyModel } from "@kit/models";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import type { ImageListItem, ImportSummary } from "@shared/types";
import { beforeEach, expect, it } from "vitest";

const DEMO = { storeId: 1, categoryId: 1, groupId: 1 };
const CODES = ["A_A_DEMO_000001", "A_A_DEMO_000002", "A_A_DEMO_000003", "A_A_DEMO_000004"];

let app: TestApp;
let root: string;
let images: ImageListItem[];
let first: ImageListItem;

beforeEach(async () => {
  const userData = tempDir();
  await installTinyModel(userData);
  app = await startApp({ userData });
  root = tempDir();
  await app.request("settings:set", { libraryRoot: root });
  await seedDemo();
  images = (await app.request("images:list", { ...DEMO, limit: 10, offset: 0 })).items;
  first = images[0]!;
});

async function seedDemo(): Promise<ImportSummary | undefined> {
  const { taskId } = await app.request("gallery:seed-demo");
  return (await app.waitForTask<ImportSummary>(taskId)).result;
}

it("seeds a shop with four archived pictures, and only once", async () => {
  expect(await seedDemo()).toMatchObject({ imported: 0, skippedDuplicate: 4 });

  expect(await app.request("stores:list")).toMatchObject([{ name: "示例店铺（可删除）", imageCount: 4 }]);
  expect(await app.request("categories:list", DEMO)).toMatchObject([{ name: "示例品类", imageCount: 4 }]);
  expect(await app.request("groups:list", DEMO)).toMatchObject([{ name: "示例分组", imageCount: 4 }]);
  expect(images).toMatchObject(
    CODES.map((displayCode) => ({ displayCode, width: 900, height: 900, vectorStatus: "ok" })),
  );
  expect(listFiles(join(root, "A/A/示例分组"))).toEqual(CODES.map((code) => `${code}.png`));
  expect(images.filter(({ thumbPath }) => !existsSync(thumbPath))).toEqual([]);
  expect(loggedMessages("WARN", app.userData)).toEqual([]);
});

it("builds a second shop, and exports a reused picture under its code there", async () => {
  const { id: storeId } = await app.request("stores:create", { name: "二店" });
  const { id: categoryId } = await app.request("categories:create", { storeId, name: "杯子", code: "m" });
  const { id: groupId } = await app.request("groups:create", {
    storeId,
    categoryId,
    name: "狗",
    code: "dog",
  });
  const scope = { storeId, categoryId, groupId };
  await app.request("categories:update", { id: categoryId, width: 900, height: 900 });
  await app.request("groups:update", { id: groupId, name: "小狗" });
  await app.request("placements:reuse", { imageIds: [first.id], ...scope });
  const outputDir = tempDir();

  await app.request("images:export", { outputDir, ids: await app.request("images:list-ids", scope), scope });

  expect(await app.request("categories:list", scope)).toMatchObject([{ width: 900, imageCount: 1 }]);
  expect(await app.request("groups:list", scope)).toMatchObject([{ name: "小狗", imageCount: 1 }]);
  const [archived] = await app.request("images:absolute-paths", { ids: [first.id] });
  expect(readFileSync(join(outputDir, "B_M_DOG_000001.png")).equals(readFileSync(archived!.path!))).toBe(
    true,
  );
});

it("keeps a shop's prompts", async () => {
  const host = { entityType: "category", entityId: DEMO.categoryId } as const;
  const kept = await app.request("entity-prompts:create", { ...host, title: "一", content: "水彩" });
  const dropped = await app.request("entity-prompts:create", { ...host, title: "二", content: "线稿" });

  await app.request("entity-prompts:update", { id: kept.id, content: "油画" });
  await app.request("entity-prompts:delete", { id: dropped.id });

  expect(await app.request("entity-prompts:list", host)).toEqual([{ ...kept, content: "油画" }]);
});

it("edits a picture, tells its history, and finds it by its new data", async () => {
  const ids = [first.id];
  const label = await app.request("labels:create", { name: "夏季" });
  await app.request("labels:set-images", { ids, labelIds: [label.id] });
  await app.request("images:update-meta", { ids, title: "海浪" });
  await app.request("images:import-meta-csv", { [first.name]: { productId: "P1" } });
  await app.request("images:set-unavailable", { ids, unavailable: true });

  const detail = await app.request("images:detail", { id: first.id });

  expect(detail.changeLogs.map(({ summary }) => summary)).toEqual([
    "标记下架",
    "产品ID：空 → P1",
    "标题：空 → 海浪",
  ]);
  expect(existsSync(detail.proxyPath)).toBe(true);
  expect(await app.request("images:thumb-path", { id: first.id })).toBe(first.thumbPath);
  expect(await app.request("images:list-ids", { search: "海浪", unavailable: true })).toEqual(ids);
  expect(await app.request("labels:counts", DEMO)).toEqual([{ labelId: label.id, count: 1 }]);
});

it("replaces a picture, and then finds it by its new look", async () => {
  const filePath = await makeImage(join(tempDir(), "new.jpg"));

  await app.request("images:replace", { id: first.id, filePath });

  const { items, scoped } = await app.request("images:search-by-image", { filePath, storeId: DEMO.storeId });
  expect(scoped).toBe(4);
  expect(items[0]).toMatchObject({ id: first.id, format: "jpeg", similarity: expect.closeTo(1) });
  expect(listFiles(join(root, "_trash")).map((file) => basename(file))).toEqual([
    `${first.name}.png`,
    `${first.name}.png.meta.json`,
  ]);
});

it("reveals a picture's file while it is there", async () => {
  const { absolutePath } = await app.request("images:detail", { id: first.id });

  await app.request("images:reveal", { id: first.id });
  rmSync(absolutePath);

  await expect(app.request("images:reveal", { id: first.id })).rejects.toThrow(
    "文件不存在，请先执行同步盘点",
  );
  expect(await app.shell.opened()).toEqual([{ kind: "reveal", target: absolutePath }]);
});

it("copies a cover of an older version into the library at the next start", async () => {
  const logoPath = await makeImage(join(tempDir(), "logo.png"));
  await app.request("stores:update", { id: DEMO.storeId, logoPath });

  await app.stop();
  app = await startApp({ userData: app.userData });

  const [store] = await app.request("stores:list");
  expect(listFiles(root, "_covers")).toEqual([store!.logoPath]);
  expect(await app.request("fs:cover-copy", { srcPath: logoPath, kind: "store", id: store!.id })).toBe(
    store!.logoPath,
  );
});

it("deletes the whole demo into the trash, but nothing while the drive is unplugged", async () => {
  const ids = images.map(({ id }) => id);
  const unplugged = join(tempDir(), "drive");
  renameSync(root, unplugged);
  await expect(app.request("images:delete", { ids })).rejects.toThrow("图库文件夹不存在");
  await expect(app.request("stores:delete", { id: DEMO.storeId })).rejects.toThrow("仍有 4 张图片");
  renameSync(unplugged, root);

  expect(await app.request("images:delete", { ids })).toEqual({ deleted: 4, withoutFile: 0, skipped: [] });
  await app.request("groups:delete", { id: DEMO.groupId });
  await app.request("categories:delete", { id: DEMO.categoryId });
  await app.request("stores:delete", { id: DEMO.storeId });

  expect(await app.request("stores:list")).toEqual([]);
  expect(listFiles(root)).toEqual(Array(8).fill(expect.stringMatching(/^_trash\/delete-/)));
});
