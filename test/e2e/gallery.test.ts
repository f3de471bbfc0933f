/*
 * Uses the gallery as a person would, from labelling, reuse and export to paging, search by
 * picture and keyboard control, against a library filled before the page opens. openGallery
 * prepares the app and sets the shared `page`, on which the small helpers at the end press buttons
 * by their exact names and read the tiles. Long lists draw only a part of their cells, so tests
 * scroll to a cell before they use it. Several tests leave a view and return, to check that the
 * place, the focus and the pictures are right afterwards.
 */
import { readdir, readFile, rename } from "node:fs/promises";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { makeImage } from "@kit/images";
import { layoutFaults, WINDOWS } from "@kit/layout";
import { type LibraryOptions, makeLibrary } from "@kit/library";
import { installTinyModel } from "@kit/models";
import { openPage, type PageOptions } from "@kit/page";
import { tempDir } from "@kit/temp";
import type { Page } from "playwright-core";
import { expect, it } from "vitest";

/**
 * Set by openGallery, which therefore has to run before any of the helpers.
 */
let page: Page;

it("labels a design, reuses it in a second store and exports it under that store's code", async () => {
  const { app, sources } = await openGallery({ storeCodes: ["A", "B"], images: 3 });
  await press("店铺 A", "T恤", "小狗", "A_T_DOG_000002");
  await page.getByLabel("添加标签").fill("出单");
  await page.keyboard.press("Enter");
  await button("移除标签 出单").waitFor();
  await page.getByTitle("点击编辑标题").click();
  await page.keyboard.insertText("圣诞小狗");
  await page.keyboard.press("Enter");
  await page.getByRole("tab", { name: "修改记录（1）" }).waitFor();

  await press("标签", "出单 1");
  await expect.poll(codes).toEqual(["A_T_DOG_000002"]);
  await press("整理图片", "全选本页", "复用到…");
  // The three lists are store, category and group in this order. The last two are chosen by index
  // 1, past their first entry.
  const target = page.getByRole("dialog").getByRole("combobox");
  await target.nth(0).selectOption("店铺 B（B）");
  await target.nth(1).selectOption({ index: 1 });
  await target.nth(2).selectOption({ index: 1 });
  await press("确认复用（1 张）");
  // Numbers are counted for each store: the second design of store A becomes the first of store B.
  await page.getByText("货号 B_T_DOG_000001", { exact: true }).waitFor();

  // Each export gets a folder of its own, so the listing has to be exactly one file. Its bytes are
  // those of the second source, which was archived as A_T_DOG_000002.
  async function expectExportBy(...steps: string[]): Promise<void> {
    const folder = tempDir();
    await app.shell.answerDialog(folder);
    await press(...steps);
    await page.getByText(`到：${folder}`).waitFor();
    expect(await readdir(folder)).toEqual(["B_T_DOG_000001.png"]);
    expect(await readFile(join(folder, "B_T_DOG_000001.png"))).toEqual(await readFile(sources[1]!));
  }
  // The label filter from before is still set and has to go before the walk through store B.
  await press("全部店铺", "清除筛选", "店铺 B", "T恤", "小狗");
  await expectExportBy("整理图片", "B_T_DOG_000001", "导出所选");
  await press("店铺 B");
  await page.getByLabel("搜索图片").fill("B_T_DOG_000001");
  await expectExportBy("整理图片", "B_T_DOG_000001", "导出所选");
  // Outside the selection mode a click opens the design instead of ticking it, which leads to the
  // third way of exporting.
  await expectExportBy("退出整理", "B_T_DOG_000001", "导出副本");
  await page.getByRole("heading", { name: "B_T_DOG_000001" }).waitFor();

  await press("删除");
  await page.getByText("店铺 A（A_T_DOG_000002）、店铺 B（B_T_DOG_000001）").waitFor();
  // Cancelling keeps the design, which the last search still needs.
  await press("取消");

  await press("全部店铺");
  await page.getByLabel("搜索图片").fill("圣诞");
  // The design is in two stores but appears once, under the code of the store that had it first.
  await expect.poll(codes).toEqual(["A_T_DOG_000002"]);
});

it("pages, sorts and filters a large group, and keeps the user's place where the query stays", async () => {
  await openGallery({ images: 130 });
  await press("店铺 A", "T恤", "小狗");
  const grid = page.locator("[aria-busy]");
  const scrollTop = () => grid.evaluate((element) => element.scrollTop);
  await button("A_T_DOG_000001").waitFor();
  // A page holds 120 designs, but only the tiles near the visible part are drawn.
  expect((await codes()).length).toBeLessThan(60);

  // Tile 48 is not drawn at the top, so the grid has to be scrolled before the tile can be
  // pressed.
  await grid.evaluate((element) => element.scrollTo(0, 2200));
  await press("A_T_DOG_000048");
  await page.getByRole("heading", { name: "A_T_DOG_000048" }).waitFor();
  // Opening the details may lay the grid out anew, so the tile is given time to come back into
  // view.
  await expect.poll(() => isInView("A_T_DOG_000048")).toBe(true);
  const place = await scrollTop();
  await press("标记下架");
  // The dialog's button has the same name as the one that opened it.
  await page.getByRole("dialog").getByRole("button", { name: "标记下架" }).click();
  await grid.getByText("已下架").waitFor();
  await press("标签管理", "归档图库");
  await grid.waitFor();
  expect(await scrollTop()).toBe(place);

  await press("整理图片");
  await grid.evaluate((element) => element.scrollTo(0, 0));
  await press("退出整理");
  // Leaving the selection mode must keep the new place at the top and not bring back the one from
  // before.
  expect(await scrollTop()).toBe(0);

  await press("下一页");
  // With 120 designs to a page, the second begins at 121.
  await expect.poll(async () => (await codes())[0]).toBe("A_T_DOG_000121");
  await page.getByLabel("排序").selectOption("货号从大到小");
  // A new order starts again at the first page and at the top. Both values are read in one poll,
  // since the tiles and the scroll position may change one after the other.
  await expect.poll(async () => [(await codes())[0], await scrollTop()]).toEqual(["A_T_DOG_000130", 0]);

  await press("状态", "已下架");
  await expect.poll(codes).toEqual(["A_T_DOG_000048"]);
  await page.keyboard.press("ControlOrMeta+z");
  // All 130 are listed again, as pages of 120 and 10.
  await page.getByText("第 1 / 2 页").waitFor();

  await press("全部店铺", "未打标");
  await page.getByText("· 命中 130 张").waitFor();
  await page.getByText("这里只显示前 120 张").waitFor();
});

it("keeps a button of the selection under the mouse when the ticks out of sight are gone", async () => {
  await openGallery({ images: 2 });
  await press("店铺 A", "T恤", "小狗", "整理图片", "A_T_DOG_000001");
  await page.getByLabel("搜索图片").fill("000002");
  await page.getByText("1 张不在本页").waitFor();

  // The spot is measured once and clicked twice, so the second click hits whatever the first one
  // left there. It lies 4 px from the button's right edge, where even a small shift would make it
  // miss, and the count would not come to 0.
  const { x, y, width, height } = (await button("全选本页").boundingBox())!;
  for (let clicks = 0; clicks < 2; clicks++) await page.mouse.click(x + width - 4, y + height / 2);
  await page.getByText("已选 0 张").waitFor();
});

it("leads the keyboard into the design that it opens, on to others, and back to the grid", async () => {
  await openGallery({ images: 20 });
  await press("店铺 A", "T恤", "小狗");
  await button("A_T_DOG_000001").focus();

  // Enter opens design 1, fourteen steps right lead to 15 and one step left to 14. Tab then moves
  // the focus into the details.
  const arrows = [...Array(14).fill("ArrowRight"), "ArrowLeft"];
  for (const key of ["Enter", ...arrows, "Tab"]) await page.keyboard.press(key);
  const column = page.getByLabel("图片详情");
  await column.getByRole("heading", { name: "A_T_DOG_000014" }).waitFor();
  await column.locator(":focus").waitFor();
  // End scrolls the details only if the focus is really inside them.
  await page.keyboard.press("End");
  const scrolled = () => column.locator("> :last-child").evaluate(({ scrollTop }) => scrollTop);
  await expect.poll(scrolled).toBeGreaterThan(0);
  await page.keyboard.press("Escape");

  // Focus returns to the design shown last, not to the one that was opened first.
  await page.locator("[aria-label=A_T_DOG_000014]:focus").waitFor();
  expect(await isInView("A_T_DOG_000014")).toBe(true);
});

it("leads back to the same place among many groups, and takes no marked text to another page", async () => {
  const { app, shops } = await openGallery({});
  for (let number = 100; number < 200; number++)
    await app.request("groups:create", { ...shops[0].target, name: `分组${number}` });
  await press("店铺 A", "T恤");
  const cards = page.getByRole("region", { name: "分组" }).getByRole("listitem");
  await cards.first().waitFor();
  // More than a hundred groups exist, but fewer than 40 cards are drawn.
  expect(await cards.count()).toBeLessThan(40);

  // The wheel acts on what is under the mouse, so the pointer has to be over the list first.
  await cards.first().hover();
  await page.mouse.wheel(0, 1500);
  await button("分组150").waitFor();
  const top = async () => (await button("分组150").boundingBox())!.y;
  const before = await top();
  await press("分组150");
  await page.getByText("这个分组还没有图片").waitFor();
  await press("T恤");
  // With 0 digits, the two positions may differ by less than half a pixel.
  expect(await top()).toBeCloseTo(before, 0);

  await page.getByLabel("搜索分组").fill("分组1");
  await button("分组100").waitFor();
  await button("分组100").focus();
  // Sixty presses lead from group 100 to 130, two stops for each card. The later cards are drawn
  // only as the focus nears them, so a list that fell behind would lose it.
  for (let press = 0; press < 60; press++) await page.keyboard.press("Tab");
  await page.locator("[title=分组130]:focus").waitFor();

  // The focus is on a card and not in the search field, so this marks the text of the page itself.
  await page.keyboard.press("ControlOrMeta+a");
  await press("标签管理");
  expect(await page.evaluate(() => `${getSelection()}`)).toBe("");
});

it("finds a design by its picture, and shows its replacement at once", async () => {
  const { app, sources } = await openGallery({ images: 3 }, { withModel: true });
  await press("店铺 A", "T恤", "以图搜图");
  // The file goes straight to the input, without a dialog.
  await page.getByRole("region", { name: "以图搜图" }).locator("input").setInputFiles(sources[2]!);
  await press("搜图");
  await page.getByTitle("相似度 100.0%").waitFor();
  // The third source was archived as number 3, and the best match comes first.
  expect((await codes())[0]).toBe("A_T_DOG_000003");

  // The new picture is twice as wide as it is high, which tells it apart by its shape alone.
  await app.shell.answerDialog(
    await makeImage(join(tempDir(), "新图.png"), { seed: 9, width: 120, height: 60 }),
  );
  await press("A_T_DOG_000003", "替换图片", "替换");

  const ratios = () =>
    page
      .getByAltText("A_T_DOG_000003")
      .evaluateAll((images: HTMLImageElement[]) =>
        images.map((image) => image.naturalWidth / image.naturalHeight),
      );
  // The design is shown in the grid and in the details, and both have to change. A picture that
  // has not loaded gives 0 / 0, so the poll goes on until both are there.
  await expect.poll(ratios).toEqual([2, 2]);
});

it("does not call a design lost for want of its thumbnail, and shows that once it is there", async () => {
  const { images } = await openGallery({ images: 1 });
  const { thumbPath, name } = images[0]!;
  // Moved away and not deleted, so that the same thumbnail can return later.
  await rename(thumbPath, `${thumbPath}.away`);
  await press("店铺 A", "T恤", "小狗");
  await page.getByText("无缩略图").waitFor();

  await rename(`${thumbPath}.away`, thumbPath);
  // Going to another page and back makes the gallery ask for the thumbnail again.
  await press("标签管理", "归档图库");

  await page.getByAltText(name).waitFor();
});

it.each(WINDOWS.slice(0, 2))("fits long names into $size.width px", async (window) => {
  const { app, shops } = await openGallery({ images: 4 }, window);
  const name = "圣诞节限定款可爱小狗系列（欧美站旗舰店专供）";
  const { storeId, categoryId, groupId } = shops[0].target;
  await app.request("stores:update", { id: storeId, name, remark: name + name });
  await app.request("categories:update", { id: categoryId, name: `品${name}` });
  await app.request("groups:update", { id: groupId, name: `组${name}` });
  // The names were changed by direct requests, so the page is loaded again to start from them.
  await page.reload();

  for (const step of [
    name,
    `品${name}`,
    `组${name}`,
    "A_T_DOG_000001",
    "未打标",
    "入库时间",
    "整理图片",
    "全选本页",
  ]) {
    await button(step).waitFor();
    // The layout is checked before each press, once the next button is there, so each view is
    // complete when it is measured. The message names the step at which a fault shows.
    expect(await layoutFaults(page), `before ${step}`).toEqual([]);
    await press(step);
  }
});

/**
 * The order matters: the model is installed before the app starts, and the library is filled
 * before the page loads. Options other than withModel go to the page, such as the window's size.
 */
async function openGallery(
  options: LibraryOptions,
  { withModel, ...window }: PageOptions & { withModel?: true } = {},
) {
  const userData = tempDir();
  if (withModel) await installTinyModel(userData);
  const app = await startApp({ userData });
  const library = await makeLibrary(app, options);
  page = await openPage(app, { hash: "#/gallery", ...window });
  return { app, ...library };
}

/**
 * Exact, because many names are part of others, as a group's name is of a longer one.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });

async function press(...names: string[]): Promise<void> {
  for (const name of names) await button(name).click();
}

/** Of the cells that are drawn. */
const codes = () => page.locator("[data-tile]").evaluateAll((tiles) => tiles.map((tile) => tile.ariaLabel));

/**
 * True only if the whole height of the tile lies inside the grid; a tile cut off at an edge does
 * not count.
 */
async function isInView(code: string): Promise<boolean> {
  const [cell, grid] = [await button(code).boundingBox(), await page.locator("[aria-busy]").boundingBox()];
  return cell!.y >= grid!.y && cell!.y + cell!.height <= grid!.y + grid!.height;
}
