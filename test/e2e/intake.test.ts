/*
 * Exercises the Intake region on the examples page of a development build: adding pictures by
 * folder, drop and dialog, clearing them, and handling a list of 10,000 by scrolling and by key.
 * openIntake starts the app and returns helpers bound to that region. names reads the cards
 * present in the DOM without waiting, so on a long list it gives the drawn part only, and callers
 * must first wait for the state they expect.
 */
import { link, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { makeImage, makeImages } from "@kit/images";
import { dropFiles, openPage } from "@kit/page";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";

async function openIntake() {
  const app = await startApp();
  const page = await openPage(app, { build: "development", hash: "#/examples" });
  const intake = page.getByRole("region", { name: "Intake" });
  await intake.scrollIntoViewIfNeeded();
  const pick = async (button: string, answer: string | string[]) => {
    await app.shell.answerDialog(answer);
    await intake.getByRole("button", { name: button }).click();
  };
  const names = () => intake.locator("figcaption [title]").allTextContents();
  // hasText matches substrings, so a name must not be contained in that of another drawn card.
  const card = (name: string) => intake.getByRole("figure").filter({ hasText: name });
  return { app, page, intake, pick, names, card };
}

it("takes in pictures by folder, by drop and by dialog", async () => {
  const { app, page, intake, pick, names, card } = await openIntake();
  const folder = tempDir();
  const [first] = await makeImages(folder, 2);
  await writeFile(join(folder, "notes.txt"), "");
  // A # begins the fragment of a URL, so this image loads only if its path is escaped.
  const loose = await makeImage(join(tempDir(), "小狗 #1.jpg"));

  await pick("选择整个文件夹", folder);
  await page.getByText("示例：已载入 2 张图片").waitFor();
  await card("design-0002.png").locator("img").waitFor();
  await intake.getByRole("button", { name: /^在文件夹中打开/ }).click();
  await expect.poll(app.shell.opened).toEqual([{ kind: "folder", target: folder }]);

  // The first file is already in the list and must not appear twice: two plus the loose one makes
  // three.
  await dropFiles(intake, [first!, loose, join(folder, "notes.txt")]);
  await intake.getByText("累计跳过 2 个").waitFor();
  expect(await names()).toEqual(["design-0001.png", "design-0002.png", "小狗 #1.jpg"]);

  for (const [answer, left] of [
    ["取消", 3],
    ["清空", 0],
  ] as const) {
    await intake.getByRole("button", { name: "清空" }).click();
    await page.getByRole("dialog").getByRole("button", { name: answer }).click();
    // The count does not wait, so the dialog has to be gone first.
    await page.getByRole("dialog").waitFor({ state: "detached" });
    expect(await names()).toHaveLength(left);
  }

  // A picture cleared before can be taken in again.
  await pick("选择图片（可多选）", [loose]);
  await card("小狗 #1.jpg").locator("img").waitFor();
  expect(await names()).toEqual(["小狗 #1.jpg"]);
});

it("draws only the cards in view of 10,000, and lets the keyboard walk and remove them", async () => {
  const { page, intake, pick, names, card } = await openIntake();
  const folder = tempDir();
  const originals = await makeImages(tempDir(), 10);
  for (let number = 1; number <= 10_000; number++) {
    await link(originals[number % 10]!, join(folder, `${number}.png`));
  }
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel);

  await pick("选择整个文件夹", folder);
  await intake.getByText("待处理 10000 张").waitFor();
  await intake.getByRole("button", { name: "清空" }).focus();
  // Tab enters the grid at the first card, ArrowRight moves to 2.png and Enter removes it; focus
  // passes to 3.png, which takes its place.
  for (const key of ["Tab", "ArrowRight", "Enter"]) await page.keyboard.press(key);
  expect((await names()).slice(0, 2)).toEqual(["1.png", "3.png"]);
  expect(await focused()).toBe("移除此图片：3.png");
  await page.keyboard.press("Tab");
  // The grid is a single tab stop, so one Tab leaves the region.
  expect(await intake.locator(":focus").count()).toBe(0);

  const grid = intake.locator(".overflow-y-auto");
  await grid.evaluate((element) => element.scrollTo(0, element.scrollHeight / 2));
  await card("5003.png").waitFor();
  // As when the window's edge is dragged: four columns become three, and the place is kept.
  const crashes: Error[] = [];
  // Errors thrown in the page would not fail the test by themselves.
  page.on("pageerror", (error) => crashes.push(error));
  for (let width = 1024; width >= 760; width -= 4) await page.setViewportSize({ width, height: 800 });
  expect(crashes).toEqual([]);
  await card("5003.png").waitFor();

  // Deleted after the list was taken in but before its card is drawn, so the loss shows only on
  // scrolling there.
  await rm(join(folder, "9999.png"));
  await grid.evaluate((element) => element.scrollTo(0, element.scrollHeight));
  await card("10000.png").locator("img").waitFor();
  await card("9999.png").getByText("文件已丢失").waitFor();
  expect((await names()).length).toBeLessThan(40);
});
