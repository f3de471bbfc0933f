/*
 * Walks through the first start with empty user data: the onboarding, the ways to skip it, and the
 * choice of a library folder that the later steps depend on. Each test begins at the welcome
 * heading and gives the answer to the folder dialog before it presses the button that opens it.
 * The order of the cards on the home page serves as the visible trace of what was chosen, and a
 * restart on the same user data shows what was kept.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { layoutFaults, WINDOWS } from "@kit/layout";
import { openPage, type PageOptions, pressButtons } from "@kit/page";
import { tempDir } from "@kit/temp";
import { MANUAL_URL } from "@shared/constants";
import type { Locator, Page } from "playwright-core";
import { expect, it } from "vitest";

async function startForTheFirstTime(options?: PageOptions) {
  const app = await startApp();
  const page = await openPage(app, options);
  await page.getByRole("heading", { name: "欢迎使用 Gravomi" }).waitFor();
  return { app, page };
}

async function chooseFolder(app: TestApp, page: Page, folder: string): Promise<void> {
  await app.shell.answerDialog(folder);
  await page.getByText("点击选择文件夹…").click();
}

/**
 * The name matches as a part of the label, and a click fails if two buttons match, so the area has
 * to be narrow enough.
 */
const click = (area: Page | Locator, name: string) => area.getByRole("button", { name }).click();
/**
 * Reads what is there at this moment without waiting, which is why the callers poll it.
 */
const cardTitles = (page: Page) => page.locator("[data-page=home] h2").allTextContents();

it("leads through onboarding to a library with a first store, and does not ask again", async () => {
  const { app, page } = await startForTheFirstTime();
  const root = tempDir();

  await click(page, "建图库归档");
  await chooseFolder(app, page, root);
  await page.getByText("✓ 文件夹有效").waitFor();
  await click(page, "开始使用");

  await page.getByText("准备就绪，欢迎使用 Gravomi！").waitFor();
  await expect.poll(() => cardTitles(page)).toEqual(["归档编货号", "素材清理", "图片加工"]);

  await click(page, "打开图库");
  await click(page, "创建店铺");
  // The button that opens the drawer has the same name as the one that submits it, so the search
  // stays inside the drawer.
  const drawer = page.getByRole("dialog");
  await drawer.getByLabel("店铺名称").fill("小狗杂货铺");
  await click(drawer, "创建店铺");
  await page.getByRole("button", { name: "小狗杂货铺" }).waitFor();

  // The first app has to stop before another one opens its user data.
  await app.stop();
  const restarted = await startApp({ userData: app.userData });
  const nextPage = await openPage(restarted);
  // The cards show at once, with no welcome page in between and in the order that the first answer
  // gave them.
  await expect.poll(() => cardTitles(nextPage)).toEqual(["归档编货号", "素材清理", "图片加工"]);
  expect(await restarted.request("library:status")).toEqual({ configured: true, exists: true, root });
  expect(await restarted.request("stores:list")).toMatchObject([{ name: "小狗杂货铺", code: "A" }]);
});

it("fills a library chosen on the workbench with the demo", async () => {
  const { app, page } = await startForTheFirstTime();
  const root = tempDir();
  await click(page, "先随便看看");
  await click(page, "选择图库文件夹");
  await chooseFolder(app, page, root);
  await page.getByText("✓ 文件夹有效，可以正常入库。").waitFor();

  await click(page, "返回");
  await click(page, "一键生成示例数据");

  await page.getByText("4 张图片", { exact: true }).waitFor();
  await pressButtons(page, ["关闭", "示例店铺（可删除）", "示例品类", "示例分组", "A_A_DEMO_000004"]);
  // On disk the store and the category appear under their codes, both A, but the group under its
  // name.
  expect(existsSync(join(root, "A", "A", "示例分组", "A_A_DEMO_000004.png"))).toBe(true);
});

it("asks for the library folder before the gallery's other steps", async () => {
  const { app, page } = await startForTheFirstTime();
  await click(page, "先随便看看");
  await pressButtons(page, ["归档图库"]);
  // The locator is looked up anew at each use, so the same constant serves for the disabled button
  // and, once a folder is chosen, for the click, which waits until the button is enabled.
  const demo = page.getByRole("button", { name: "一键生成示例数据" });
  expect(await demo.isDisabled()).toBe(true);

  await app.shell.answerDialog(tempDir());
  await click(page, "选择文件夹");
  await demo.click();

  await page.getByText("4 张图片", { exact: true }).waitFor();
});

it("can be gone through with the keyboard alone", async () => {
  const { app, page } = await startForTheFirstTime();
  // The answer waits here until the keyboard reaches the folder button.
  await app.shell.answerDialog(tempDir());
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };

  await press("Tab", "Tab", "Space");
  await page.getByRole("button", { name: "加工图片", pressed: true }).waitFor();
  await press("Tab", "Tab", "Enter");
  await page.getByText("✓ 文件夹有效").waitFor();
  await press("Tab", "Tab", "Tab", "Enter");
  // The test shell records the link. Having exactly one entry also shows that no earlier key press
  // opened anything.
  await expect.poll(app.shell.opened).toEqual([{ kind: "link", target: MANUAL_URL }]);
  await press("Shift+Tab", "Enter");

  // Choosing the processing of pictures puts its card first, where the archive choice puts its
  // own.
  await expect.poll(() => cardTitles(page)).toEqual(["图片加工", "素材清理", "归档编货号"]);
});

it.each(WINDOWS)("fits $size.width × $size.height, $colorScheme, and holds still", async (options) => {
  const { app, page } = await startForTheFirstTime(options);
  const manualLink = page.getByRole("button", { name: "使用手册" });
  // Measured before the error appears, so that the comparison below catches a message that pushes
  // the link away.
  const place = await manualLink.boundingBox();

  // Twelve nested folders of ten characters each make a path too long for one line, and none of
  // them exists.
  await chooseFolder(app, page, join(tempDir(), ...Array(12).fill("一个已经不在的文件夹")));
  await page.getByText("所选文件夹不存在，请重新选择").waitFor();

  expect(await manualLink.boundingBox()).toEqual(place);
  // A scroll height equal to the window's height means that the content fits and nothing has to be
  // scrolled.
  expect(await page.getByRole("main").evaluate((main) => main.scrollHeight)).toBe(options.size.height);
  expect(await layoutFaults(page)).toEqual([]);
});
