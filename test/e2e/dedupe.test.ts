/*
 * Takes batches of pictures through self-deduplication, comparison with the library and export,
 * once on a single machine and once from a partner that works on a host. Both tests drive the page
 * through the same keyboard helpers, which look for a control with Tab and use the `page` that the
 * running test has set. Answers to folder dialogs are given before the key press that opens the
 * dialog. The results are checked on the disk as well as on the screen.
 */
import { copyFile, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { makeImage, makeInkDesign, makeNearCopy, makeResizedCopy } from "@kit/images";
import { startPair } from "@kit/lan";
import { makeLibrary } from "@kit/library";
import { installTinyModel } from "@kit/models";
import { openPage } from "@kit/page";
import { tempDir } from "@kit/temp";
import type { Locator, Page } from "playwright-core";
import sharp from "sharp";
import { expect, it } from "vitest";

/**
 * The helpers below act on this page, so a test has to assign it before it calls them.
 */
let page: Page;

// Of the 12 files one is unreadable, which leaves 11. Two copies are excluded automatically, which
// makes 9, and the mistaken "a" brings one back, which makes 10. After the undo both colours stay,
// and one match with the library is excluded: 8 are exported, 3 excluded.
it("takes a folder through all three steps with the keyboard alone", async () => {
  const userData = tempDir();
  await installTinyModel(userData);
  const app = await startApp({ userData });
  const { sources } = await makeLibrary(app, { images: 2, imageOptions: { seed: 50 } });
  const folder = await makeBatch(sources);
  const outputDir = tempDir();
  page = await openPage(app, { hash: "#/dedupe", size: { width: 1024, height: 640 } });

  await app.shell.answerDialog(folder);
  await activate("选择整个文件夹");
  await activate("开始自去重（12 张）");
  await page.getByText("自动处理的组中已排除 2 张，请过目").waitFor();
  await page.getByText(/^损坏.png：无法比对：/).waitFor();

  // Both exact copies by mistake, then both colours on purpose.
  await keys("a");
  await page.getByText("本批保留 10 张").waitFor();
  await keys("Control+z", "ArrowRight", "ArrowRight", "Enter");
  await page.getByRole("dialog").getByText("换色-红.png").waitFor();
  await keys("a", "Enter");
  await page.getByText("已审核完毕").waitFor();
  await activate("下一步：图库去重 →");

  await chooseFirst("店铺");
  await chooseFirst("品类");
  await activate("开始图库去重");
  // The two near copies of archived designs each form a group; only the first is excluded, and the
  // second appears among the exported files.
  await page.getByText("2 组待审核").waitFor();
  await keys("Enter");
  await page.getByRole("dialog").getByText("已入库-1.png").waitFor();
  await keys("e", "Enter");
  await activate("下一步：导出 →");

  await app.shell.answerDialog(outputDir);
  await activate("选择…");
  await page.getByText(outputDir).waitFor();
  await activate("确认并导出（8 张）");
  await page.getByRole("dialog").getByText("本批图片：12 张（已含图库比对）").waitFor();
  await activate("确认导出（8 张）");

  const summary = page.getByRole("region", { name: "导出完成" });
  await summary.getByText(/^损坏.png：无法比对：/).waitFor();
  await summary.getByText("排除 3 张（未导出）").waitFor();
  const kept = ["原图-1", "尺寸-大", "换色-原", "换色-红", "黑-1", "黑-2", "黑-3", "已入库-2"].map(
    (name) => `${name}.png`,
  );
  // The whole listing is compared, so an excluded copy or the unreadable file in the folder would
  // fail the test too.
  expect((await readdir(outputDir)).sort()).toEqual(kept.toSorted());
  // Equal bytes show that the export copies the originals and does not encode them again.
  for (const name of kept)
    expect(await readFile(join(outputDir, name))).toEqual(await readFile(join(folder, name)));
});

it("lets a partner review on the host and fetch the kept designs and the details", async () => {
  const { partner } = await startPair();
  const [folder, outputDir] = [tempDir(), tempDir()];
  // A byte-for-byte copy is excluded without a decision, so one picture remains for the export and
  // the details have one row.
  await copyFile(await makeImage(join(folder, "狗-1.png")), join(folder, "狗-2.png"));
  // With the export folder already set, the only dialog left to answer before the export is the
  // one for the CSV.
  await partner.request("settings:set", { lastDedupeExportDir: outputDir });
  page = await openPage(partner, { hash: "#/dedupe" });

  await partner.shell.answerDialog(folder);
  await activate("选择整个文件夹");
  await activate("开始自去重（2 张）");
  await page.getByRole("article").getByRole("img", { name: "狗-2.png" }).waitFor();
  await activate("下一步：图库去重 →");
  await chooseFirst("店铺");
  await chooseFirst("品类");
  await activate("开始图库去重");
  await activate("下一步：导出 →");
  await partner.shell.answerDialog(outputDir);
  await activate("导出明细 CSV");
  await activate("确认导出");
  await page.getByText(/^已导出明细 CSV（1 行）/).waitFor();
  await activate("确认并导出（1 张）");
  await activate("确认导出（1 张）");

  await page.getByText("已从主机取回并导出 1 张图片").waitFor();
  // 去 sorts before 狗 by character code, so the CSV comes first. The middle of its name is left
  // open.
  expect((await readdir(outputDir)).sort()).toEqual([expect.stringMatching(/^去重明细_.*csv$/), "狗-1.png"]);
});

/**
 * Makes one pair each of exact copies, sizes and colours, three ink designs that must all survive,
 * a near copy of each archived source, and a text file under a picture's name.
 */
async function makeBatch(archived: string[]): Promise<string> {
  const folder = tempDir();
  const at = (name: string) => join(folder, `${name}.png`);
  await copyFile(await makeImage(at("原图-1")), at("原图-2"));
  await makeResizedCopy(await makeImage(at("尺寸-大"), { seed: 2, width: 256 }), at("尺寸-小"));
  await sharp(await makeImage(at("换色-原"), { seed: 31 }))
    .modulate({ hue: 25 })
    .toFile(at("换色-红"));
  for (const seed of [1, 2, 3]) await makeInkDesign(at(`黑-${seed}`), { seed });
  for (const [index, source] of archived.entries()) await makeNearCopy(source, at(`已入库-${index + 1}`));
  await writeFile(at("损坏"), "no picture");
  return folder;
}

async function keys(...names: string[]): Promise<void> {
  for (const name of names) await page.keyboard.press(name);
}

/**
 * The exact name makes the counts in the labels part of the check. A disabled button does not
 * match, so the search waits until the step before has finished and the button can be used.
 */
async function activate(name: string): Promise<void> {
  await tabTo(page.getByRole("button", { name, exact: true, disabled: false }));
  await keys("Enter");
}

async function chooseFirst(name: string): Promise<void> {
  const select = page.getByRole("combobox", { name });
  // The first option is passed over, so the wait is for the second, which shows that the list has
  // been filled. Options of a closed list do not count as visible, hence "attached".
  await select.getByRole("option").nth(1).waitFor({ state: "attached" });
  await tabTo(select);
  await keys("ArrowDown");
}

async function tabTo(target: Locator): Promise<void> {
  // Focus is checked before each press, so a target that already has it costs none and one up to
  // 79 presses away is found. The limit turns an unreachable control into an error instead of an
  // endless loop.
  for (let presses = 0; presses < 80; presses++) {
    if (await target.evaluate((element) => element === document.activeElement)) return;
    await keys("Tab");
  }
  throw new Error(`Tab never reaches ${target}`);
}
