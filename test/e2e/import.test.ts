/*
 * Takes pictures through the gallery's import: folders are dropped or picked, CSV rows are matched
 * to file names, and designs are archived under item codes such as A_BZ_000001. Results are
 * checked in the summary dialog, in the library folder and through app requests. openGallery
 * stores the opened page in a module-level variable which the helpers at the bottom act on, so it
 * must run before them, and tests here cannot run concurrently.
 */
import { link, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { makeImage, makeImages } from "@kit/images";
import { startPair } from "@kit/lan";
import { layoutFaults } from "@kit/layout";
import { makeLibrary } from "@kit/library";
import { buttonNamed, dropFiles, openPage, pressButtons } from "@kit/page";
import { tempDir } from "@kit/temp";
import { listFiles, writeTree } from "@kit/tree";
import type { Locator, Page } from "playwright-core";
import { expect, it } from "vitest";

/**
 * Replaced by openGallery in each test; the helpers read it at the moment they are called, so they
 * follow the latest page.
 */
let page: Page;

it("leads from an empty library to three archived designs with their metadata", async () => {
  const app = await startApp();
  const root = tempDir();
  await app.request("settings:set", { libraryRoot: root });
  await app.request("first-run:complete-onboarding", {});
  await openGallery(app);

  await create("店铺", "萌趣生活馆", "A");
  await press("萌趣生活馆");
  await create("品类", "抱枕", "BZ");
  await press("抱枕");

  const folder = tempDir();
  const [first] = await makeImages(join(folder, "图案"), 4, { prefix: "小狗" });
  // As Excel saves it on a Chinese Windows.
  const gbk = { 小狗: "\xd0\xa1\xb9\xb7", 圣诞: "\xca\xa5\xb5\xae" };
  // One row names its file without the extension and one with it; both match, which gives the 2/4
  // below.
  const csv = `filename,title\n${gbk.小狗}-0001,${gbk.圣诞}\n${gbk.小狗}-0003.png,third\n`;
  // Each \x escape stands for one byte, and latin1 writes it as that single byte; utf8 would write
  // two bytes for each and spoil the GBK text.
  await writeFile(join(folder, "meta.csv"), csv, "latin1");
  await dropFiles(page.getByRole("region", { name: "分组" }), [folder]);
  await press("开始入库");
  await page.getByText("已识别 4 张图片 · 来自 图案/ · 已匹配 meta.csv（2/4）").waitFor();
  // Leaves files 0001, 0003 and 0004, which get the codes 000001 to 000003 in that order; hence
  // the titles 圣诞, third and null further down.
  await page.getByRole("checkbox", { name: "小狗-0002.png" }).uncheck();
  await press("+ 新建");
  await page.getByLabel("新分组名称").fill("圣诞系列");
  await press("创建");
  // Whoever scrolls by key after a choice with the mouse must not archive into another group.
  const group = page.getByRole("combobox", { name: "分组" });
  // The new group is selected some time after the press, so the keys must wait until the choice is
  // there.
  await expect.poll(() => group.inputValue()).not.toBe("");
  await group.click();
  // The delay is the time between key down and key up. Were the select still to react to ArrowUp,
  // the choice could move up to the empty entry.
  for (const key of ["Enter", "ArrowUp"]) await page.keyboard.press(key, { delay: 50 });
  expect(await group.inputValue()).not.toBe("");
  // A trial click waits until the button is enabled and not covered, but does not press it, so the
  // layout is measured when the form is ready.
  await button("开始入库（3 张）").click({ trial: true });
  expect(await layoutFaults(page)).toEqual([]);
  await press("开始入库（3 张）", "已去重，继续入库");

  // textContent joins labels and numbers without any space between them.
  expect(await summary()).toContain("扫描总数3成功入库3");
  const copies = tempDir();
  await app.shell.answerDialog(copies);
  await press("导出图片副本（3 张）");
  await page.getByText("已导出 3 张").waitFor();
  expect(listFiles(copies)).toEqual(["A_BZ_000001.png", "A_BZ_000002.png", "A_BZ_000003.png"]);
  await closeSummary();
  await press("A_BZ_000001");
  await page.getByLabel("图片详情").getByText("圣诞", { exact: true }).waitFor();
  expect(await titles(app)).toEqual({ A_BZ_000001: "圣诞", A_BZ_000002: "third", A_BZ_000003: null });
  // The archived file is byte for byte the source, under shop code, category code and group name.
  expect(await readFile(join(root, "A/BZ/圣诞系列/A_BZ_000001.png"))).toEqual(await readFile(first!));
});

it("leads to the folder, the shop and the category that an import still lacks, and keeps the pictures", async () => {
  const app = await startApp();
  await app.request("first-run:complete-onboarding", {});
  await openGallery(app);
  const folder = tempDir();
  await makeImages(folder, 2);
  // Dropped while there is neither library folder nor shop; the two pictures have to outlast each
  // detour below, as the final count shows.
  await dropFiles(page.getByText("建一个店铺"), [folder]);
  await press("开始入库");
  await page.getByRole("note").getByText("还没有图库文件夹").waitFor();
  await app.shell.answerDialog(tempDir());
  await press("选择文件夹");
  await page.getByRole("note").getByText("还没有店铺，请先创建店铺").waitFor();

  await press("去创建");
  await fillNew("店铺", "萌趣生活馆", "A");
  await press("图片入库");
  // The category is asked for only within a shop, so the new shop is chosen first.
  await page.getByRole("combobox", { name: "店铺", exact: true }).selectOption("萌趣生活馆（A）");
  await press("去创建");
  await fillNew("品类", "抱枕", "BZ");
  await press("图片入库");

  await page.getByText("已识别 2 张图片 · 未发现元信息 CSV，可直接入库").waitFor();
});

it("takes metadata from a CSV among the images, from chosen files, and later by item code", async () => {
  const app = await startApp();
  await makeLibrary(app);
  const folder = tempDir();
  await makeImages(join(folder, "图案"), 2, { prefix: "小狗" });
  // This CSV lies among the images and is merely offered; it counts only once 载入它 is pressed, and
  // then matches one of two.
  writeTree(folder, { "图案/内.csv": "文件名,标题\n小狗-0001,里面的" });
  async function chooseCsv(opener: Locator, rows: Record<string, string>): Promise<void> {
    // Waiting starts before the click, otherwise the chooser could open unnoticed.
    const [chooser] = await Promise.all([page.waitForEvent("filechooser"), opener.click()]);
    const csvFolder = writeTree(tempDir(), rows);
    await chooser.setFiles(Object.keys(rows).map((name) => join(csvFolder, name)));
  }
  await openGallery(app);
  await press("店铺 A", "T恤", "小狗");
  await pickFolder(app, folder);

  await press("载入它");
  await page.getByText("已匹配 内.csv（1/2）").waitFor();
  // The chosen files take the place of the loaded CSV: 小狗-0001 ends up as 甲, not 里面的.
  await chooseCsv(button("选择 CSV…"), {
    "甲.csv": "文件名,标题\n小狗-0001,甲",
    "乙.csv": "文件名,标题\n小狗-0002,乙",
  });
  await page.getByText("已匹配 甲.csv、乙.csv（2/2）").waitFor();
  await press("开始入库（2 张）", "已去重，继续入库");
  await closeSummary();

  await press("实用工具");
  // Here the file name column holds an item code, and the row overwrites the title 乙 given at
  // import.
  await chooseCsv(page.getByRole("menuitem", { name: "批量补充元信息" }), {
    "补.csv": "文件名,标题\nA_T_DOG_000002,丙",
  });
  await page.getByText("元信息补充完成：更新 1 张").waitFor();
  expect(await titles(app)).toEqual({ A_T_DOG_000001: "甲", A_T_DOG_000002: "丙" });
});

it("replaces archived designs by their item codes, and names the file that has none", async () => {
  const app = await startApp();
  const { root, sources } = await makeLibrary(app, { images: 2 });
  const folder = tempDir();
  // The file name is an existing item code, which decides what gets replaced; the different seeds
  // keep the new pictures apart.
  const redrawn = await makeImage(join(folder, "A_T_DOG_000002.png"), { seed: 20 });
  await makeImage(join(folder, "草稿.png"), { seed: 21 });
  await openGallery(app);

  await pickFolder(app, folder);
  await page.getByRole("radio", { name: "替换" }).click();
  // Both files are counted up to here; that 草稿.png matches no code comes out in the summary.
  await press("开始批量替换（2 张）", "已去重，继续入库", "替换 2 张");

  expect(await summary()).toMatch(/已替换1.*失败明细（1）草稿.png：/);
  const archived = (code: string) => readFile(join(root, "A/T/小狗", `${code}.png`));
  // The neighbour must stay as it was.
  expect(await archived("A_T_DOG_000001")).toEqual(await readFile(sources[0]!));
  expect(await archived("A_T_DOG_000002")).toEqual(await readFile(redrawn));
  // The picture that was replaced goes to the trash.
  expect((await app.request("trash:list", {})).total).toBe(1);
});

it("uploads a partner's designs with their metadata into the host's library", async () => {
  const { host, partner, library } = await startPair();
  await partner.request("first-run:complete-onboarding", {});
  const folder = tempDir();
  const [first] = await makeImages(folder, 2, { prefix: "小猫" });
  await writeFile(join(folder, "meta.csv"), "文件名,标题\n小猫-0002,橘猫\n");
  // The page belongs to the partner, while titles and files are checked on the host, where the
  // designs must arrive.
  await openGallery(partner);

  await press("店铺 A", "T恤", "小狗");
  await pickFolder(partner, folder);
  await press("开始入库（2 张）", "已去重，继续入库");

  expect(await summary()).toContain("扫描总数2成功入库2");
  await closeSummary();
  await button("A_T_DOG_000002").waitFor();
  expect(await titles(host)).toEqual({ A_T_DOG_000001: null, A_T_DOG_000002: "橘猫" });
  expect(await readFile(join(library.root, "A/T/小狗/A_T_DOG_000001.png"))).toEqual(await readFile(first!));
});

it("draws only the rows in view of 5,000 files, and hands out the CSV template", async () => {
  const app = await startApp();
  await makeLibrary(app);
  const folder = tempDir();
  const originals = await makeImages(tempDir(), 10);
  // Hard links give 5,000 names to ten pictures without copying data; both folders must be on one
  // file system. 5000 % 10 is 0, so the last file shows the first original.
  for (let number = 1; number <= 5000; number++)
    await link(originals[number % 10]!, join(folder, `${number}.png`));
  await openGallery(app);
  await pickFolder(app, folder);

  const table = page.getByRole("table", { name: "待入库图片" });
  // The table's parent is the box that scrolls.
  await table.locator("..").evaluate((box) => box.scrollTo(0, box.scrollHeight));
  const lastRow = table.getByRole("row", { name: /5000\.png/ });
  await lastRow.locator("img").waitFor();
  await lastRow.getByRole("checkbox").uncheck();
  await page.getByText("共 5,000 张待入库图片，已勾选 4,999 张").waitFor();
  // Counts the rows in the DOM, header included; drawing all files would give thousands.
  expect(await table.getByRole("row").count()).toBeLessThan(25);

  const [download] = await Promise.all([
    page.waitForEvent("download"),
    press("查看 CSV 模板与列说明", "下载模板"),
  ]);
  expect(download.suggestedFilename()).toBe("meta-template.csv");
  // The file starts with a byte order mark, and since a dot matches no line break, the pattern
  // allows just a header and one example row.
  expect(await readFile(await download.path(), "utf8")).toMatch(/^\uFEFF文件名,.*\n示例图01,.*\n$/);
});

async function openGallery(app: TestApp): Promise<void> {
  page = await openPage(app, { hash: "#/gallery", size: { width: 1024, height: 640 } });
}

const button = (name: string) => buttonNamed(page, name);
const press = (...names: string[]) => pressButtons(page, names);

async function create(level: string, name: string, code: string): Promise<void> {
  await press(`创建${level}`);
  await fillNew(level, name, code);
}

/**
 * Relies on the drawer's first two text boxes being name and code, in this order.
 */
async function fillNew(level: string, name: string, code: string): Promise<void> {
  const drawer = page.getByRole("dialog", { name: `新建${level}` });
  const fields = drawer.getByRole("textbox");
  await fields.nth(0).fill(name);
  await fields.nth(1).fill(code);
  await drawer.getByRole("button", { name: /^创建/ }).click();
}

async function pickFolder(app: TestApp, folder: string): Promise<void> {
  await app.shell.answerDialog(folder);
  await press("图片入库", "开始入库", "选择整个文件夹");
}

/**
 * A function rather than a locator, because page is not yet set when the module loads.
 */
const summaryDialog = () => page.getByRole("dialog", { name: "入库汇总" });
const summary = () => summaryDialog().textContent();
const closeSummary = () => summaryDialog().getByText("关闭").click();

/**
 * Maps item codes to titles, null where there is none. The limit of 10 is enough for the two or
 * three designs that a test archives.
 */
async function titles(app: TestApp) {
  const { items } = await app.request("images:list", { limit: 10, offset: 0 });
  const details = await Promise.all(items.map(({ id }) => app.request("images:detail", { id })));
  return Object.fromEntries(details.map(({ name, title }) => [name, title]));
}
