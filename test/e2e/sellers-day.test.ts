/** Every tool in turn, through the screens alone: each takes up the folder that the one before it wrote. */

import { copyFile, readFile } from "node:fs/promises";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { makePrint, pixelAt } from "@kit/images";
import { layoutFaults } from "@kit/layout";
import { installTinyModel } from "@kit/models";
import { openPage, pressButtons } from "@kit/page";
import { makeRiskPackage } from "@kit/risk-package";
import { tempDir } from "@kit/temp";
import { installToolModels } from "@kit/tool-models";
import { listFiles } from "@kit/tree";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, it } from "vitest";

const PRINT_SIZE = { width: 600, height: 600 };

let app: TestApp;
let page: Page;
const consoleErrors: string[] = [];

it("takes new designs through every tool into two stores, and has them after a restart", async () => {
  const [userData, libraryRoot] = [tempDir(), tempDir()];
  await Promise.all([installTinyModel(userData), installToolModels(userData)]);
  await start(userData);
  await page.getByRole("button", { name: "建图库归档" }).click();
  await answer("选择…", libraryRoot);
  await page.getByText("✓ 文件夹有效").waitFor();
  await press("开始使用", "打开图库");
  await createShop("萌趣生活馆");

  const unique = await dropDuplicates(await makeDesigns());
  expect(listFiles(unique)).toEqual(["nike风.png", "小狗.png", "小猫.png"]);
  const cleared = await dropInfringing(unique);
  expect(listFiles(cleared)).toEqual(["小狗.png", "小猫.png"]);
  const cutOut = await runTool("一键抠图", "去背景", cleared, "开始处理（2 张）");
  const enlarged = await runTool("高清放大", "放大", cutOut, "开始处理（2 张）");
  const finished = await runTool("图片压缩", "压缩", await fitToPrintSize(enlarged));
  await archive(finished);

  const cat = join(finished, listFiles(finished).find((name) => name.startsWith("小猫"))!);
  expect(await sharp(cat).metadata()).toMatchObject(PRINT_SIZE);
  expect([(await pixelAt(cat, 20, 20))[3], await pixelAt(cat, 450, 450)]).toEqual([0, [200, 0, 0, 255]]);

  await press("全部店铺");
  await createShop("海风小铺");
  await press("创建分组");
  await fillIn("分组", "复用");
  await reuseIn("海风小铺（B）", await findByPicture(cat));
  const exported = await exportReused();
  expect(await readFile(exported)).toEqual(await readFile(cat));

  await page.close();
  expect(await app.stop()).toBe(0);
  await start(userData);
  await press("打开图库");
  expect(await readFile(await exportReused())).toEqual(await readFile(cat));
  await findByPicture(cat);
  expect(listFiles(join(libraryRoot, "A"))).toEqual(["A/新款/A_A_000001.png", "A/新款/A_A_000002.png"]);
  expect(consoleErrors).toEqual([]);
}, 300_000);

async function start(userData: string): Promise<void> {
  app = await startApp({ userData });
  page = await openPage(app, { size: { width: 1024, height: 640 } });
  page.setDefaultTimeout(60_000);
  page.on("pageerror", (error) => consoleErrors.push(error.message));
  page.on("console", (message) => message.type() === "error" && consoleErrors.push(message.text()));
}

/** Red on white, each in another corner; one of them twice. */
async function makeDesigns(): Promise<string> {
  const folder = tempDir();
  const make = (name: string, left: number, top: number) =>
    makePrint(join(folder, name), { width: 200, height: 200 }, { left, top, width: 90, height: 90 });
  await copyFile(await make("小狗.png", 10, 10), join(folder, "小狗2.png"));
  await make("小猫.png", 100, 100);
  await make("nike风.png", 100, 10);
  return folder;
}

/** From the list of stores to inside the new store's one category. */
async function createShop(name: string): Promise<void> {
  await press("创建店铺");
  await fillIn("店铺", name);
  await press(name, "创建品类");
  await page.getByLabel("宽度").fill(String(PRINT_SIZE.width));
  await page.getByLabel("高度").fill(String(PRINT_SIZE.height));
  await fillIn("品类", "抱枕");
  await press("抱枕");
}

async function fillIn(level: string, name: string): Promise<void> {
  const drawer = page.getByRole("dialog");
  await drawer.getByLabel(`${level}名称`).fill(name);
  await drawer.getByRole("button", { name: `创建${level}` }).click();
  await drawer.waitFor({ state: "detached" });
}

async function dropDuplicates(folder: string): Promise<string> {
  await openWith("图片去重", folder);
  await press("开始自去重（4 张）", "下一步：图库去重 →");
  await chooseShop();
  await press("开始图库去重", "下一步：导出 →");
  const output = await chooseNewFolder("选择…");
  await press("确认并导出（3 张）", "确认导出（3 张）");
  await page.getByRole("region", { name: "导出完成" }).waitFor();
  return output;
}

async function dropInfringing(folder: string): Promise<string> {
  await openWith("侵权自检", folder);
  await page.getByRole("radio", { name: "风险库管理" }).click();
  await press("去设置中选择");
  await chooseNewFolder("选择…");
  await press("返回", "侵权自检");
  await press("导入风险数据包");
  await answer("选择风险数据包文件夹", makeRiskPackage([{ title: "品牌词", keywords: ["Nike"] }]));
  await press("确认导入 1 条");
  await page.getByText("风险库共 1 条", { exact: true }).waitFor();
  await page.getByRole("radio", { name: "开始检测" }).click();
  await press("开始检测");

  const output = tempDir();
  await answer("导出 ▾", output);
  await page.getByRole("menuitem", { name: "全部 3 张 → 图片" }).click();
  await page.getByText("已导出 3 张图片").waitFor();
  await press("关闭 ✕");
  return join(output, listFiles(output)[0]!.split("/")[0]!, "可上架");
}

async function runTool(title: string, verb: string, folder: string, ...confirmation: string[]) {
  await openWith(title, folder);
  const output = await chooseNewFolder("浏览…");
  await press(`开始${verb}（2）`, ...confirmation);
  await page.getByText(`输出目录 ${output}`).waitFor();
  expect(await layoutFaults(page), title).toEqual([]);
  return output;
}

async function fitToPrintSize(folder: string): Promise<string> {
  await openWith("裁剪与尺寸", folder);
  await chooseShop();
  await press("进入编辑", "全选");
  await select("格式").selectOption("png");
  const output = await chooseNewFolder("浏览…");
  await press("处理图片（2）", "开始处理");
  await page.getByText(`到 ${output}`).waitFor();
  return output;
}

async function archive(folder: string): Promise<void> {
  await press("归档图库", "图片入库", "开始入库");
  await answer("选择整个文件夹", folder);
  await press("+ 新建");
  await page.getByLabel("新分组名称").fill("新款");
  await press("创建", "开始入库（2 张）", "已去重，继续入库");
  const summary = page.getByRole("dialog", { name: "入库汇总" });
  expect(await summary.textContent()).toContain("扫描总数2成功入库2");
  await summary.getByText("关闭").click();
}

/** Answers the item code of the best match. */
async function findByPicture(path: string): Promise<string> {
  await press("全部店铺", "萌趣生活馆", "抱枕", "以图搜图");
  await page.getByRole("region", { name: "以图搜图" }).locator("input").setInputFiles(path);
  await press("搜图");
  await page.getByTitle("相似度 100.0%").waitFor();
  return (await page.locator("[data-tile]:visible").first().getAttribute("aria-label"))!;
}

async function reuseIn(store: string, code: string): Promise<void> {
  await press("整理图片", code, "复用到…");
  await select("店铺").selectOption(store);
  await select("品类").selectOption({ index: 1 });
  await select("分组").selectOption({ index: 1 });
  await press("确认复用（1 张）");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await press("全部店铺");
}

async function exportReused(): Promise<string> {
  const output = tempDir();
  await press("海风小铺", "抱枕", "复用", "整理图片", "B_A_000001");
  await answer("导出所选", output);
  await page.getByText(`已导出 1 张 到：${output}`).waitFor();
  return join(output, "B_A_000001.png");
}

async function openWith(title: string, folder: string): Promise<void> {
  await press(title);
  await page.locator("[aria-current=page]", { hasText: title }).waitFor();
  await answer("选择整个文件夹", folder);
}

async function chooseShop(): Promise<void> {
  await select("店铺").selectOption({ index: 1 });
  await select("品类").selectOption({ index: 1 });
}

async function chooseNewFolder(buttonName: string): Promise<string> {
  const output = tempDir();
  await answer(buttonName, output);
  await page.getByTitle(output).first().waitFor();
  return output;
}

async function answer(buttonName: string, path: string): Promise<void> {
  await app.shell.answerDialog(path);
  await press(buttonName);
}

const press = (...names: string[]) => pressButtons(page, names);
const select = (name: string) => page.getByRole("combobox", { name, exact: true });
