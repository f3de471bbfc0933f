import { startApp } from "@kit/app";
import { makeImages } from "@kit/images";
import { makeLibrary } from "@kit/library";
import { dropFiles, openPage } from "@kit/page";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";

const SMALLEST = { width: 1024, height: 640 };

const openExamples = async () =>
  openPage(await startApp(), { build: "development", hash: "#/examples", size: SMALLEST });

it("neither shows a hidden page's dialog nor lets it take keys, and has it there on return", async () => {
  const app = await startApp();
  await makeLibrary(app, { images: 1 });
  await app.request("labels:create", { name: "小狗" });
  const page = await openPage(app, { hash: "#/home" });
  const dialog = page.getByRole("dialog", { name: "删除标签" });
  const labelsEntry = page.getByRole("navigation").getByRole("button", { name: "标签管理" });
  await labelsEntry.click();
  await page.getByRole("button", { name: "更多操作" }).click();
  await page.getByRole("menuitem", { name: "删除" }).click();
  await dialog.waitFor();

  await page.goBack();
  await dialog.waitFor({ state: "hidden" });
  expect(await page.locator("[data-backdrop]").isVisible()).toBe(false);
  await labelsEntry.focus();
  await page.keyboard.press("Enter");

  await dialog.waitFor();
  for (const key of ["Tab", "Tab", "Enter"]) await page.keyboard.press(key);
  await page.getByText("还没有标签").waitFor();
});

it("gives keys to the topmost layer alone, and none to a shortcut while the user types", async () => {
  const page = await openExamples();
  const layer = page.getByRole("dialog", { name: "全屏审核" });
  await page.getByRole("button", { name: "全屏审核" }).click();
  for (const key of ["e", "Shift+E", "e", "Control+z"]) await page.keyboard.press(key);
  await layer.getByLabel("审核备注").pressSequentially("ee");

  await layer.getByRole("button", { name: "帮助" }).click();
  await page.keyboard.press("e");
  await page.keyboard.press("Escape");
  await page.getByRole("dialog", { name: "按键" }).waitFor({ state: "detached" });

  expect(await layer.getByText("已排除").textContent()).toBe("已排除 2 张");
  await page.keyboard.press("Escape");
  await layer.waitFor({ state: "detached" });
});

it("keeps a long dialog's button in the smallest window", async () => {
  const page = await openExamples();
  await page.getByRole("button", { name: "打开对话框" }).click();

  const { y, height } = (await page.getByRole("button", { name: "知道了" }).boundingBox())!;

  expect(y + height).toBeLessThan(SMALLEST.height);
});

it("draws only what is in view, in a table and in a grid whose page scrolls", async () => {
  const page = await openExamples();
  const table = page.getByRole("table", { name: "货号" });
  await table.scrollIntoViewIfNeeded();
  await table.evaluate(({ parentElement }) => parentElement!.scrollTo({ top: 1e9 }));
  await table.getByText("A_T_DOG_100000").waitFor();
  expect(await table.getByRole("row").count()).toBeLessThan(50);

  const folder = tempDir();
  await makeImages(folder, 120);
  const tool = page.getByRole("region", { name: "Tool", exact: true });
  await tool.scrollIntoViewIfNeeded();
  await dropFiles(tool, [folder]);
  const list = tool.getByRole("region", { name: "已载入 120 张" });
  const firstName = await list.getByRole("figure").first().textContent();
  await list.evaluate(({ parentElement }) => parentElement!.scrollTo({ top: 1e9 }));

  await expect.poll(() => list.getByRole("figure").first().textContent()).not.toBe(firstName);
  expect(await list.getByRole("figure").count()).toBeLessThan(40);
});
