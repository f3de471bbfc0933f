import { startApp } from "@kit/app";
import { openBoards } from "@kit/board-page";
import { makeImages } from "@kit/images";
import { makeLibrary } from "@kit/library";
import { buttonNamed, openPage, pressButtons } from "@kit/page";
import { tempDir } from "@kit/temp";
import type { Locator } from "playwright-core";
import { expect, it } from "vitest";

const SMALL_WINDOW = { width: 1024, height: 640 };

/** As a hand does it: the page has time to redraw between the clicks, and the pointer stays where it is. */
async function clickQuickly(target: Locator, times = 2): Promise<void> {
  const page = target.page();
  await target.hover();
  for (let clickCount = 1; clickCount <= times; clickCount++) {
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
    await page.waitForTimeout(200);
  }
}

it("descends one level, removes one row and answers one question for a double click", async () => {
  const app = await startApp();
  await makeLibrary(app);
  const folder = tempDir();
  await makeImages(folder, 4);
  const page = await openPage(app, { hash: "#/gallery", size: SMALL_WINDOW });

  await clickQuickly(buttonNamed(page, "店铺 A"));
  await page.getByRole("region", { name: "品类" }).waitFor();

  await app.shell.answerDialog(folder);
  await pressButtons(page, ["图片入库", "开始入库", "选择整个文件夹"]);
  await clickQuickly(page.getByTitle("从待入库列表移除").first());
  await page.getByRole("radio", { name: "替换" }).click();

  await clickQuickly(buttonNamed(page, "开始批量替换（3 张）"));
  await clickQuickly(buttonNamed(page, "已去重，继续入库"));
  await buttonNamed(page, "替换 3 张").waitFor();
  expect(await app.request("tasks:list")).toEqual([]);
});

it("opens one system dialog for a double click, and counts every click on a pager or a checkbox", async () => {
  const app = await startApp();
  const page = await openPage(app, { build: "development", hash: "#/examples" });

  await app.shell.answerDialog("/first");
  await app.shell.answerDialog("/second");
  await clickQuickly(buttonNamed(page, "选择…"));
  await page.getByText("/first").waitFor();

  await clickQuickly(buttonNamed(page, "下一页"));
  await page.getByText("第 3 / 3 页").waitFor();

  for (const target of [page.getByText("包含子文件夹"), page.getByLabel("包含子文件夹")]) {
    await clickQuickly(target);
    expect(await page.getByLabel("包含子文件夹").isChecked()).toBe(true);
  }
});

it("takes back a tick at once, also by the caption of a picture", async () => {
  const app = await startApp();
  await makeLibrary(app, { images: 1 });
  const page = await openPage(app, { hash: "#/gallery" });
  await pressButtons(page, ["店铺 A", "T恤", "小狗", "整理图片", "A_T_DOG_000001"]);

  await clickQuickly(page.getByText("待识别"));

  await page.getByText("已选 1 张").waitFor();
});

it("counts every click on a stepper of the board, and lets a drag follow a click on a board at once", async () => {
  const app = await startApp();
  const { category } = (await makeLibrary(app)).shops[0];
  await app.request("categories:update", { id: category.id, width: 400, height: 400 });
  const folder = tempDir();
  await makeImages(folder, 1, { width: 400, height: 400 });
  const page = await openBoards(app, folder, SMALL_WINDOW);
  await pressButtons(page, ["全选"]);
  const step = Number(await page.getByTitle("缩放步进").inputValue());

  await clickQuickly(buttonNamed(page, "+"), 3);

  expect(Number(await page.getByPlaceholder("%").inputValue())).toBe(100 + 3 * step);

  const undo = buttonNamed(page, "↶ 撤销");
  while (await undo.isEnabled()) await undo.click();
  await pressButtons(page, ["清空"]);
  await clickQuickly(page.getByRole("figure").locator("canvas"), 1);
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.move(300, 300, { steps: 4 });
  await page.mouse.up({ clickCount: 2 });
  await expect.poll(() => undo.isEnabled()).toBe(true);

  // On a Mac, the menu that the right button opens swallows its release.
  await undo.click();
  await page.getByRole("figure").hover();
  await page.mouse.down({ button: "right" });
  await page.keyboard.press("ArrowLeft");
  await expect.poll(() => undo.isEnabled()).toBe(true);
});

it("creates a store from the keyboard, but not by a held Enter or one that ends pinyin", async () => {
  const app = await startApp();
  await makeLibrary(app);
  const page = await openPage(app, { hash: "#/gallery" });
  const session = await page.context().newCDPSession(page);

  await buttonNamed(page, "创建店铺").focus();
  await page.keyboard.down("Enter");
  await page.getByText("B_…_000001.jpg").waitFor();
  await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await session.send("Input.imeSetComposition", { text: "hai", selectionStart: 3, selectionEnd: 3 });
  await session.send("Input.dispatchKeyEvent", {
    type: "rawKeyDown",
    key: "Enter",
    windowsVirtualKeyCode: 229,
  });
  await page.keyboard.insertText("海风");
  await page.keyboard.press("Enter");

  await buttonNamed(page, "海风").waitFor();
  expect(await page.getByRole("alert").count()).toBe(0);
});

it("scrolls the page under a number field, which keeps its value and the keyboard", async () => {
  const app = await startApp();
  const { storeId, categoryId } = (await makeLibrary(app)).shops[0].target;
  const hash = `#/settings?edit=category&storeId=${storeId}&categoryId=${categoryId}`;
  const page = await openPage(app, { hash, size: SMALL_WINDOW });
  const field = page.getByRole("spinbutton").nth(1);
  const top = async () => (await field.boundingBox())!.y;

  await field.click({ position: { x: 10, y: 10 } });
  await field.fill("540");
  const topBefore = await top();
  await page.mouse.wheel(0, 100);
  await expect.poll(top).toBeLessThan(topBefore);
  await expect.poll(() => field.isEditable()).toBe(true);
  await page.keyboard.press("0");

  expect(await field.inputValue()).toBe("5400");
});

it("resizes the detail column until the button is released, over a disabled button too", async () => {
  const app = await startApp();
  await makeLibrary(app, { images: 1 });
  const page = await openPage(app, { hash: "#/gallery", size: { width: 1280, height: 800 } });
  await pressButtons(page, ["店铺 A", "T恤", "小狗", "A_T_DOG_000001"]);
  const column = page.getByRole("complementary", { name: "图片详情" });
  const disabled = buttonNamed(page, "上一页");
  const widthPx = async () => (await column.boundingBox())!.width;
  const before = await widthPx();

  await page.getByTitle("拖动可调节面板宽度").hover();
  await page.mouse.down();
  const { x, y } = (await disabled.boundingBox())!;
  await page.mouse.move(x + 5, y + 5, { steps: 4 });
  await page.mouse.up();
  const released = await widthPx();
  await page.mouse.move(1000, 400, { steps: 4 });

  expect(released).not.toBe(before);
  expect(await widthPx()).toBe(released);
});
