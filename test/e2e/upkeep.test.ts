/*
 * Tests the trash and the stocktaking where the database and the picture files disagree: a file
 * brought back without its record, a library folder that is gone, and records without files. The
 * helpers at the end work on one shared page, which openGallery sets, so it has to run before
 * press or openTool.
 */
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { layoutFaults } from "@kit/layout";
import { makeLibrary } from "@kit/library";
import { buttonNamed, openPage, pressButtons } from "@kit/page";
import { tempDir } from "@kit/temp";
import Database from "better-sqlite3";
import type { Page } from "playwright-core";
import { expect, it } from "vitest";

let page: Page;

it("brings a deleted design back from the trash under its old code", async () => {
  const app = await startApp();
  const { root, sources } = await makeLibrary(app, { images: 3 });
  await openGallery(app);
  // The first 删除 asks for the deletion and the second confirms it in the dialog.
  await press("店铺 A", "T恤", "小狗", "A_T_DOG_000002", "删除", "删除");
  await buttonNamed(page, "A_T_DOG_000002").waitFor({ state: "detached" });

  await openTool("回收站");
  await press("恢复");
  await page.getByText("放回的位置：").waitFor();
  expect(await layoutFaults(page)).toEqual([]);
  // Restoring puts the file back but not its record, which the stocktaking then adds: 补录 1.
  await press("去盘点并补录", "补录恢复的文件（1）");
  await page.getByText("移除记录 0 · 补录 1 · 更新路径 0").waitFor();
  await press("关闭");

  await buttonNamed(page, "A_T_DOG_000002").locator("..").locator("img").waitFor();
  // The sources count from 0, so sources[1] is the image with number 000002.
  expect(await readFile(join(root, "A/T/小狗/A_T_DOG_000002.png"))).toEqual(await readFile(sources[1]!));
  expect((await app.request("trash:list", {})).total).toBe(0);
});

it("keeps an error's toast off the buttons of a dialog", async () => {
  const app = await startApp();
  const { root } = await makeLibrary(app);
  await openGallery(app);
  // With its folder gone, the stocktaking fails and raises the toast.
  await rm(root, { recursive: true });

  await openTool("同步盘点");
  await press("开始盘点");

  const toast = (await page.getByRole("alert").first().boundingBox())!;
  const button = (await page.getByRole("dialog").getByText("关闭").boundingBox())!;
  expect(toast.x + toast.width).toBeLessThan(button.x);
});

it("draws only the rows in view of a report of 100,000", async () => {
  const userData = tempDir();
  const firstStart = await startApp({ userData });
  await makeLibrary(firstStart, { images: 1 });
  // The app must have let go of the database before the records are written past it.
  await firstStart.stop();
  addRecordsWithoutFiles(userData, 100_000);
  await openGallery(await startApp({ userData }));

  await openTool("同步盘点");
  await press("开始盘点");
  await page.getByText("文件丢失（100,000）").waitFor({ timeout: 45_000 });
  const list = page.getByRole("list", { name: "文件丢失" });
  // The box around the list does the scrolling. The last row is only drawn once the end is in
  // view.
  await list.locator("..").evaluate((box) => box.scrollTo(0, box.scrollHeight));
  await press("全选");
  // 全选 also covers rows that are not drawn: 100,000 less this one leaves 99,999.
  await list.getByRole("checkbox", { name: "A_T_DOG_100001" }).uncheck();

  await buttonNamed(page, "执行处理（99,999 项）").waitFor();
  expect(await list.getByRole("listitem").count()).toBeLessThan(50);
});

async function openGallery(app: TestApp): Promise<void> {
  page = await openPage(app, { hash: "#/gallery", size: { width: 1024, height: 640 } });
}

const press = (...names: string[]) => pressButtons(page, names);

async function openTool(name: string): Promise<void> {
  await press("实用工具");
  await page.getByRole("menuitem", { name }).click();
}

/** They follow the library's one image in its group. */
function addRecordsWithoutFiles(userData: string, count: number): void {
  const database = new Database(join(userData, "gravomi.db"));
  // The numbers run from 2 up to count + 1, since the last step is taken at n = count: 100,000
  // gives 2 to 100,001. Each row copies the first image but gets its own name, path and hash, and
  // the new path leads to no file.
  database
    .prepare(`
      WITH RECURSIVE numbers (n) AS (SELECT 2 UNION ALL SELECT n + 1 FROM numbers WHERE n <= ?)
      INSERT INTO images (store_id, category_id, group_id, seq, name, original_filename, file_path, file_hash,
        imported_at, width, height, format, size_bytes)
      SELECT store_id, category_id, group_id, n, printf('A_T_DOG_%06d', n), original_filename,
        replace(file_path, '000001', printf('%06d', n)), printf('%064d', n),
        imported_at, width, height, format, size_bytes
      FROM numbers, (SELECT * FROM images LIMIT 1)`)
    .run(count);
  database.close();
}
