/*
 * Takes the infringement page from importing risk packages through checking, review and export to
 * the upkeep of text entries, with a test cloud that records paid calls. openProfile starts an app
 * with empty libraries and sets the module-level app and page which the helpers at the bottom use,
 * so it has to come first in a test. A second call within a test switches those helpers to a new,
 * empty profile, which is how moving a library is checked.
 */
import { copyFileSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { makeImage } from "@kit/images";
import { layoutFaults } from "@kit/layout";
import { ADVERTISING, startModerationCloud } from "@kit/moderation-cloud";
import { openPage } from "@kit/page";
import { makeRiskPackage, zipFolder } from "@kit/risk-package";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import type { Locator, Page } from "playwright-core";
import { expect, it } from "vitest";

/**
 * Both are replaced by openProfile; whatever is needed from the old profile must be read before
 * the next call.
 */
let app: TestApp;
let page: Page;

it("imports a package, checks, reviews and exports a batch, pays once, and moves the library", async () => {
  const [designs, exports] = [tempDir(), tempDir()];
  const violation = await makeImage(join(tempDir(), "甲.png"), { seed: 1 });
  // An exact copy of the picture in the risk record, so the local comparison has a certain hit.
  copyFileSync(violation, join(designs, "照搬.png"));
  const cloud = await startModerationCloud();
  cloud.flag(await makeImage(join(designs, "卡通.png"), { seed: 2 }), {
    label: "cartoon_character",
    level: "medium",
  });
  await makeImage(join(designs, "nike风.png"), { seed: 3 });
  await makeImage(join(designs, "原创.png"), { seed: 4 });

  await openProfile();
  // The key is held back, so that the page first has to say that it is lacking; cloud.config
  // supplies it later.
  await cloud.connect(app, { enterKey: false });
  const records = [
    { picture: violation, title: "勾形标志", description: "商标投诉", external_ref: "违规单甲" },
    { title: "品牌词", keywords: ["Nike"] },
  ];
  await importPackage("选择 zip 包", zipFolder(makeRiskPackage(records)), 2);
  expect(await layoutFaults(page)).toEqual([]);

  await page.getByRole("radio", { name: "开始检测" }).click();
  await answer("选择整个文件夹", designs);
  await page.getByText("当前风险库共 2 条").waitFor();
  await page.getByText("云端内容安全检测（阿里云").click();
  await page.getByText("还没有配置阿里云 AccessKey。").waitFor();
  await app.request("settings:set", { infringementCloudConfig: cloud.config });
  // Two calls for each picture at most: 4 × 2 = 8.
  await page.getByText("最多 8 次云端调用计费").waitFor();
  await press("开始检测");

  await page.getByRole("article", { name: "勾形标志" }).waitFor();
  // The view name is passed as the assertion message, so that a failure tells which view broke.
  for (const view of ["按原因分组", "表格", "网格", "复核队列", "列表"]) {
    await page.getByRole("radio", { name: view }).click();
    expect(await layoutFaults(page), view).toEqual([]);
  }
  await page.getByRole("radio", { name: "按原因分组" }).click();
  const group = page.getByRole("article", { name: "勾形标志" });
  await press("整组确认安全（1）", group);
  // The exact name picks the confirming button, not the group button whose longer label contains
  // the same words.
  await press("确认安全");
  // Only 原创.png could be exported at first; confirming the group adds 照搬.png, and undoing it
  // brings the count back to 1.
  await button("导出可上架图（2）").waitFor();
  await press("撤销整组复核", group);
  await button("导出可上架图（1）").waitFor();

  await page.getByRole("radio", { name: "列表" }).click();
  await review("卡通.png", "确认有风险", "已确认有风险");
  await review("nike风.png", "确认安全", "人工判定误报");
  await review("卡通.png", "确认安全", "人工判定误报");
  // Undo goes back one decision, to the earlier confirmed risk, not to the unreviewed state.
  await review("卡通.png", "撤销确认", "已确认有风险");

  await app.shell.answerDialog(exports);
  await exportAs("全部导出为 CSV（4 张）", /已导出 \d+ 行/);
  // Each export asks for a folder again and needs an answer of its own.
  await app.shell.answerDialog(exports);
  await exportAs("全部 4 张 → 图片", "已导出 4 张图片");
  // Removes the first underscore followed by digits and dashes, which differs from run to run.
  // Sorting on both sides makes the comparison independent of listing order.
  expect(
    listFiles(exports)
      .map((name) => name.replace(/_[\d-]+/, ""))
      .sort(),
  ).toEqual(
    [
      "侵权检测.csv",
      "侵权检测图片/不建议上架/照搬.png",
      "侵权检测图片/不建议上架/卡通.png",
      "侵权检测图片/可上架/nike风.png",
      "侵权检测图片/可上架/原创.png",
    ].sort(),
  );

  await press("关闭 ✕");
  // Six of the eight possible calls were made. The second run over the same pictures must add
  // none.
  expect(cloud.paidCalls).toHaveLength(6);
  await press("开始检测");
  await press("关闭 ✕");
  await page.getByText("实际云端调用 0 张（计费）").waitFor();
  expect(cloud.paidCalls).toHaveLength(6);

  const moved = tempDir();
  await page.getByRole("radio", { name: "风险库管理" }).click();
  await answer("导出风险数据包", moved);
  await page.getByText("已导出风险数据包").waitFor();
  // Read now, since openProfile replaces app and the old library would be out of reach.
  const library = await entries();
  await openProfile();
  // The export chooses its own folder name, so it is taken from the first segment of a listed
  // path.
  await importPackage("选择风险数据包文件夹", join(moved, listFiles(moved)[0]!.split("/")[0]!), library.size);
  expect(await entries()).toEqual(library);
});

it("says first that the cloud has failed, and counts what was billed", async () => {
  const designs = tempDir();
  await makeImage(join(designs, "原创.png"));
  const cloud = await startModerationCloud();
  await openProfile();
  await cloud.connect(app);
  // One of the two calls for the picture fails, so at most 2 are announced but only 1 is billed.
  cloud.failing.add(ADVERTISING);
  await app.request("risk:text-create", { title: "词", category: "text", keywords: ["nike"] });

  await page.getByRole("radio", { name: "开始检测" }).click();
  await answer("选择整个文件夹", designs);
  await page.getByText("云端内容安全检测（阿里云").click();
  await page.getByText("最多 2 次云端调用计费").waitFor();
  await press("开始检测");

  await page.getByRole("dialog").getByText("1 张图片未完成云端检测").waitFor();
  await page.getByText("1 张未完成云端检测，不代表图片安全").waitFor();
  // Counted only after the failure notice is there; earlier, zero would prove nothing.
  expect(await page.getByText(/已完成/).count()).toBe(0);
  await press("关闭 ✕");
  await page.getByText("实际云端调用 1 张（计费）").waitFor();

  // With a cloud provider for embeddings, even the local comparison uploads pictures, and its
  // label has to say so.
  await app.request("settings:set", { embeddingProvider: "aliyun" });
  await page.getByText("本地风险库比对（图片会上传到云端识别服务").waitFor();
});

it("reports a faulty package, takes it once it is repaired, and rolls it back", async () => {
  const folder = makeRiskPackage([
    { title: "品牌词", keywords: ["Nike"] },
    { title: "坏行", keywords: ["x"], verdict: "maybe" },
  ]);
  const reports = tempDir();
  await openProfile();
  await press("导入风险数据包");
  await answer("选择风险数据包文件夹", folder);
  // Asks the button directly, because press would wait for it to become enabled.
  expect(await button("修复后重试").isDisabled()).toBe(true);
  // The title attribute keeps the raw value while the visible text says that it is invalid.
  expect(await page.getByTitle("maybe", { exact: true }).textContent()).toBe("无效");

  await answer("导出校验报告", reports);
  await page.getByText("校验报告已导出").waitFor();
  const report = JSON.parse(readFileSync(join(reports, "validation-report.json"), "utf8"));
  expect(report.issues).toContainEqual(
    expect.objectContaining({ severity: "error", line: 2, field: "verdict" }),
  );

  const recordFile = join(folder, "records.jsonl");
  // Repaired in place, so that checking the same folder again finds two valid records.
  writeFileSync(recordFile, readFileSync(recordFile, "utf8").replace("maybe", "suspect"));
  await press("重新校验");
  await page.getByRole("button", { name: /^导入批次/ }).click();
  await press("确认导入 2 条");
  await page.getByText("风险库共 2 条", { exact: true }).waitFor();

  await press("撤销本批次");
  await press("撤销");
  await page.getByText("风险库还是空的").waitFor();
});

it("keeps text red lines: creates, pages, searches, switches off, demotes and deletes", async () => {
  await openProfile();
  // Created one after another, so their order is fixed: 词1 is the oldest and, with newest first,
  // the only entry on page two of 51.
  for (let number = 1; number <= 50; number++)
    await app.request("risk:text-create", { title: `词${number}`, category: "text", keywords: ["x"] });
  await press("新建文字红线");
  await page.getByPlaceholder("如：某品牌官方名称").fill("某品牌");
  // Mixed separators and an empty tail: only Nike and 耐克 may come out as keywords.
  await page.getByPlaceholder("品牌词1, 品牌词2").fill("Nike、耐克| ");
  await press("创建条目");
  await page.getByText("第 1-50 条 / 共 51 条").waitFor();

  await press("下一页");
  await page.getByText("词1", { exact: true }).waitFor();
  // Typed while on page two; the single hit must still be shown.
  await page.getByRole("searchbox").fill("耐克");
  await page.getByText("某品牌", { exact: true }).waitFor();
  await page.getByText("符合条件 1 条").waitFor();
  // The search leaves one row, so the button name is unambiguous; with several rows the locator
  // would fail.
  await press("停用");
  await press("降权");
  await button("取消降权").waitFor();
  expect((await app.request("risk:list", { limit: 1, offset: 0 })).items).toMatchObject([
    { keywords: ["Nike", "耐克"], enabled: false, demoted: true },
  ]);

  await press("清除筛选");
  await press("下一页");
  await page.getByText("词1", { exact: true }).waitFor();
  // Again a single row, 词1. Once it is gone, page two is empty and the list must return to page
  // one, where 某品牌 stands.
  await press("删除");
  await press("删除", page.getByRole("alertdialog").or(page.getByRole("dialog")));
  await page.getByText("风险库共 50 条", { exact: true }).waitFor();
  await page.getByText("某品牌", { exact: true }).waitFor();
});

async function openProfile(): Promise<void> {
  app = await startApp();
  await app.request("settings:set", { libraryRoot: tempDir(), riskLibraryRoot: tempDir() });
  await app.request("first-run:complete-onboarding", {});
  page = await openPage(app, { hash: "#/infringement", size: { width: 1024, height: 640 } });
  await page.getByRole("radio", { name: "风险库管理" }).click();
}

/**
 * The default is evaluated at each call and so refers to the current page.
 */
function button(name: string, within: Page | Locator = page): Locator {
  return within.getByRole("button", { name, exact: true });
}

/** By keyboard, since a toast may lie on the button. */
async function press(name: string, within?: Locator): Promise<void> {
  // press does not itself wait for a button to be enabled; the added condition matches nothing
  // until it is.
  await button(name, within).and(page.locator(":enabled")).press("Enter");
}

async function answer(buttonName: string, path: string): Promise<void> {
  // Set before the press, which opens the dialog.
  await app.shell.answerDialog(path);
  await press(buttonName);
}

async function importPackage(buttonName: string, path: string, count: number): Promise<void> {
  await press("导入风险数据包");
  await answer(buttonName, path);
  await press(`确认导入 ${count} 条`);
  await page.getByText(`风险库共 ${count} 条`, { exact: true }).waitFor();
}

async function review(filename: string, buttonName: string, shownAfterwards: string): Promise<void> {
  const card = page.getByRole("article", { name: filename });
  await press(buttonName, card);
  await card.getByText(shownAfterwards).waitFor();
}

async function exportAs(entry: string, notice: string | RegExp): Promise<void> {
  await press("导出 ▾");
  await page.getByRole("menuitem", { name: entry }).press("Enter");
  await page.getByText(notice).waitFor();
}

/**
 * Compares libraries by content: image paths differ between profiles, so the picture's bytes are
 * read instead, and a Set ignores the order. Entries without a picture keep their empty value.
 */
async function entries() {
  const { items } = await app.request("risk:list", { limit: 100, offset: 0 });
  return new Set(
    items.map(({ title, verdict, keywords, imagePath }) => ({
      title,
      verdict,
      keywords,
      picture: imagePath && readFileSync(imagePath, "base64"),
    })),
  );
}
