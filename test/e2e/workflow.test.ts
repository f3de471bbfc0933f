/*
 * Drives the workflow page in a browser against the running application, from composing or opening
 * a run to the files and library images it ends with. `startShop` gives each test an application
 * of its own with a stocked library and a way to ban pictures, and the tests then work through
 * visible labels. `row`, `press` and `chooseFirst` read the shared `page`, so a test must assign
 * it before calling them.
 */
import { copyFile } from "node:fs/promises";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { makeImage, makeImages, makeNearCopy } from "@kit/images";
import { makeLibrary } from "@kit/library";
import { installTinyModel } from "@kit/models";
import { openPage } from "@kit/page";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import { node, workflows } from "@kit/workflow";
import type { Locator, Page } from "playwright-core";
import { expect, it } from "vitest";

let page: Page;

it("builds a chain, and takes a folder through both reviews into the archive", async () => {
  const { app, ban, library } = await startShop();
  const source = tempDir();
  // Four files go in: an identical pair, a banned picture and a near copy of a library image.
  // Without one twin and the excluded near copy, 2 remain for the infringement check, which splits
  // them 1 and 1.
  await copyFile(await makeImage(join(source, "原图-1.png")), join(source, "原图-2.png"));
  await ban(await makeImage(join(source, "侵权.png"), { seed: 2 }));
  await makeNearCopy(library.sources[0]!, join(source, "已入库.png"));
  page = await openPage(app, { hash: "#/workflow", build: "development" });

  await press("新建工作流");
  await page.getByLabel("工作流名称").fill(" 上新 ");
  for (const label of ["入库", "去重", "侵权自检", "裁剪尺寸"]) await press(`+ ${label}`);
  // 入库 was added first of four, so three moves down make it the last step.
  for (let moves = 0; moves < 3; moves++) await press("下移", row("入库"));
  // Saving too early names one unconfigured node at a time: first the size, then, once that is
  // filled in, the archive.
  await press("保存");
  await page.getByText("「裁剪尺寸」节点需配置目标尺寸").waitFor();
  await press("关闭提示");
  await press("配置", row("裁剪尺寸"));
  await page.getByLabel("自定义宽高").check();
  await page.getByLabel("高", { exact: true }).fill("500");
  await press("配置", row("去重"));
  await chooseFirst("店铺", "品类");
  await press("保存");
  await page.getByText("「入库」节点需配置归档位置").waitFor();
  await press("关闭提示");
  await press("配置", row("入库"));
  await chooseFirst("店铺", "品类", "分组");
  await press("保存");
  await page.getByText("去重 → 侵权自检 → 裁剪尺寸 → 入库").waitFor();

  await press("运行");
  await app.shell.answerDialog(source);
  await press("浏览…");
  await press("开始运行");
  await press("进入决策", row("去重"));
  await press("下一步：图库去重 →");
  await press("开始图库去重");
  await press("排除");
  await press("完成决策并继续工作流（2 张）");
  await press("进入决策", row("侵权自检"));
  await page.getByText("检出 1 张高风险").waitFor();
  await press("完成复核并继续工作流");

  await page.getByRole("definition").getByText("已完成").waitFor();
  await row("侵权自检").getByText("可上架 1，不建议上架 1").waitFor();
  const { items } = await app.request("images:list", { ...library.shops[0].target, limit: 9, offset: 0 });
  // The picture cut to a height of 500 is the single arrival, beside the one image the library
  // began with; the high-risk one stays out.
  expect(items.map(({ width, height }) => `${width}×${height}`).sort()).toEqual(["1000×500", "96×96"]);
  await press("返回列表");
  await page.getByRole("button", { name: /^已完成 上新 4\/4 \d\d\/\d\d \d\d:\d\d$/ }).waitFor();
});

it("reviews a run's own images when another run has been checked since", async () => {
  const { app, ban } = await startShop();
  const { run, decide } = workflows(app.request);
  const [first, second] = [tempDir(), tempDir()];
  await ban((await makeImages(first, 2, { prefix: "甲" }))[0]!);
  await makeImages(second, 3, { prefix: "乙", seed: 10 });
  const nodes = [node("infringement"), node("dedupe", { galleryDedupe: false })];
  const { id: runId, runDir } = await run(first, nodes);
  // This later check covers 3 images, so a heading that counts 2 can only describe the first run.
  await run(second, [node("infringement")]);
  page = await openPage(app, { hash: `#/workflow?runId=${runId}`, build: "development" });

  await press("进入决策");
  await page.getByRole("heading", { name: "检测完成：共 2 张" }).waitFor();
  await press("完成复核并继续工作流");
  await row("去重").getByText("待决策").waitFor();

  // The same trap for the second node: another run's dedupe is decided before this one's is
  // opened.
  await decide(await run(second, [node("dedupe")]), "dedupe");
  await press("进入决策");
  await press("完成决策并继续工作流（1 张）");

  await page.getByRole("definition").getByText("已完成").waitFor();
  // Of the two pictures, 甲-0001 was banned and left out at the first review.
  expect(listFiles(join(runDir, "02-dedupe"))).toEqual(["甲-0002.png"]);
});

async function startShop() {
  const userData = tempDir();
  await installTinyModel(userData);
  const app = await startApp({ userData });
  await app.request("settings:set", { riskLibraryRoot: tempDir() });
  const library = await makeLibrary(app, { images: 1, imageOptions: { seed: 50 } });
  const ban = (imagePath: string) =>
    app.request("risk:create", { imagePath, category: "trademark", title: "" });
  return { app, ban, library };
}

function row(name: string): Locator {
  return page.getByRole("listitem", { name, exact: true });
}

/**
 * The match is exact because 运行 is also part of 开始运行. Playwright's click waits for the button to
 * appear and be enabled, so steps need no waits between them.
 */
function press(name: string, within: Page | Locator = page): Promise<void> {
  return within.getByRole("button", { name, exact: true }).click();
}

/**
 * Index 1 is the second option of a list.
 */
async function chooseFirst(...names: string[]): Promise<void> {
  for (const name of names) await page.getByRole("combobox", { name }).selectOption({ index: 1 });
}
