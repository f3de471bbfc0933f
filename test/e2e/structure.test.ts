/*
 * Creates stores, categories and groups through the shared forms on the development build's
 * examples page. What was created is read back from the pickers, which must offer the new entry
 * and have it selected.
 */
import { join } from "node:path";
import { startApp } from "@kit/app";
import { makeImage } from "@kit/images";
import { makeLibrary } from "@kit/library";
import { openPage } from "@kit/page";
import { tempDir } from "@kit/temp";
import type { Locator } from "playwright-core";
import { expect, it } from "vitest";

async function openExamples() {
  const app = await startApp();
  await makeLibrary(app);
  const page = await openPage(app, { build: "development", hash: "#/examples" });
  return { app, page, region: (name: string) => page.getByRole("region", { name, exact: true }) };
}

const chosen = (picker: Locator) => picker.locator("option:checked").allTextContents();
/**
 * decode() settles only when the picture is loaded and fails if it is broken. The width then tells
 * which file is shown.
 */
const pictureWidth = (image: Locator) =>
  image.evaluate((element: HTMLImageElement) => element.decode().then(() => element.naturalWidth));

it("creates a store, a category and a group, and offers them with their covers", async () => {
  const { app, page, region } = await openExamples();
  const picker = region("Picker");
  async function fillIn(noun: string, name: string, coverWidth: number): Promise<Locator> {
    const panel = region(`新建${noun}`);
    // The answer to the file dialog has to be ready before the click that opens it. The space and
    // the # in the name would break an address that does not escape them.
    await app.shell.answerDialog(await makeImage(join(tempDir(), "封面 #1.png"), { width: coverWidth }));
    await panel.getByTitle("点击选择封面图").click();
    expect(await pictureWidth(panel.locator("img"))).toBe(coverWidth);
    await panel.getByLabel(`${noun}名称`).fill(name);
    return panel;
  }

  const store = await fillIn("店铺", "海风", 40);
  // A is taken by the library's store, so B is proposed. The category is still open, hence the
  // gap.
  await store.getByText("B_…_000001.jpg").waitFor();
  // Codes are compared in capitals: a clashes with A, and hf is accepted below as HF.
  await store.getByLabel("代号").fill("a");
  await store.getByText("创建店铺").click();
  await page.getByRole("alert").getByText("已存在").waitFor();
  await store.locator("button:focus", { hasText: "创建店铺" }).waitFor();
  await page.getByRole("alert").getByLabel("关闭提示").click();
  await store.getByLabel("代号").fill("hf");
  await store.getByText("创建店铺").click();

  const category = await fillIn("品类", "卫衣", 50);
  await category.getByText("HF_A_000001.jpg").waitFor();
  await category.getByText("创建品类").click();

  await region("新建分组").getByLabel("分组名称").fill("小猫");
  for (const key of ["Tab", "c", "a", "t", "Enter"]) await page.keyboard.press(key);

  // The options of a closed select do not count as visible, so the wait is for their presence.
  await picker.getByText("小猫").waitFor({ state: "attached" });
  expect(await pictureWidth(picker.getByTitle("海风"))).toBe(40);
  expect(await pictureWidth(picker.getByTitle("卫衣"))).toBe(50);
  expect(await chosen(picker)).toEqual(["海风（HF）", "卫衣（A）", "小猫（CAT） · 0 张"]);
});

it("adds a group inside a dialog with the keyboard and a pinyin input method", async () => {
  const { page } = await openExamples();
  const dialog = page.getByRole("dialog", { name: "选择位置" });
  await page.getByText("选择位置…").click();
  await dialog.getByLabel("店铺").selectOption("店铺 A（A）");
  await dialog.getByLabel("品类").selectOption("T恤（T）");

  // Escape closes the form and leaves the dialog; the focus goes to the select, and the button is next.
  await dialog.getByText("+ 新建").click();
  // The name is typed only here, before Escape. The group created at the end still bears it, so
  // the closed form has kept its draft.
  await page.keyboard.insertText("花卉");
  for (const key of ["Escape", "Tab", "Enter", "Tab"]) await page.keyboard.press(key);

  const session = await page.context().newCDPSession(page);
  // Plays the steps of an input method. The unfinished hu'a with its separator must not stay in
  // the code, which ends as HUA.
  for (const text of ["h", "hu", "hu'a"]) {
    await session.send("Input.imeSetComposition", {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  }
  await page.keyboard.insertText("hua");
  await page.keyboard.press("Enter");

  await dialog.locator("select:focus option:checked", { hasText: "花卉" }).waitFor({ state: "attached" });
  expect(await chosen(dialog)).toEqual(["店铺 A（A）", "T恤（T）", "花卉（HUA） · 0 张"]);
});
