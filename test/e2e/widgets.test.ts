/*
 * Tries the shared dialogs on the examples page, chiefly where the keyboard focus goes when they
 * open, stack and close. Two further tests guard the means themselves: that the examples stay out
 * of the normal build, and that the layout check used by other tests does find faults.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { built } from "@kit/built";
import { layoutFaults } from "@kit/layout";
import { openPage } from "@kit/page";
import type { Page } from "playwright-core";
import { expect, it } from "vitest";

async function openExamples(): Promise<Page> {
  const page = await openPage(await startApp(), { build: "development", hash: "#/examples" });
  await page.getByRole("heading", { name: "Shared widgets" }).waitFor();
  return page;
}

const focusedText = (page: Page) => page.evaluate(() => document.activeElement?.textContent);

it("answers a confirmation only on purpose, and gives the focus back", async () => {
  const page = await openExamples();
  const dialog = page.getByRole("dialog", { name: "删除标签" });
  // Raises a toast first, so that it can be closed while the dialog is open without this counting
  // as an answer.
  await page.getByRole("button", { name: "错误", exact: true }).click();
  await page.getByRole("button", { name: "删除标签…" }).click();

  await page.keyboard.press("Enter");
  await page.keyboard.press("Escape");
  await dialog.getByText("图片本身不受影响").click();
  await page.getByRole("button", { name: "关闭提示" }).click();
  expect(await dialog.isVisible()).toBe(true);

  const tabStops = [];
  for (let press = 0; press < 3; press++) {
    await page.keyboard.press("Tab");
    tabStops.push(await focusedText(page));
  }
  // The dialog has two stops and the third Tab comes round to the first, so the focus cannot leave
  // it.
  expect(tabStops).toEqual(["取消", "删除", "取消"]);

  // A click in the corner, outside the dialog, does close it, and the focus returns to the button
  // that opened it.
  await page.mouse.click(10, 10);
  await dialog.waitFor({ state: "detached" });
  await expect.poll(() => focusedText(page)).toBe("删除标签…");
});

it("closes only the upper of two dialogs, and leaves the keyboard in the lower", async () => {
  const page = await openExamples();
  const panel = page.getByRole("dialog", { name: "通知中心" });
  const confirmation = page.getByRole("dialog", { name: "清空通知历史？" });
  // The error leaves an entry in the history; there has to be something to clear.
  await page.getByRole("button", { name: "错误", exact: true }).click();
  await page.getByRole("button", { name: "通知", exact: true }).click();

  await panel.getByRole("button", { name: "清空" }).click();
  // This closes the confirmation alone. The next line could not press 清空 again if the panel had
  // gone with it.
  await page.mouse.click(10, 10);
  await panel.getByRole("button", { name: "清空" }).click();
  await confirmation.getByRole("button", { name: "清空" }).click();
  await panel.getByText("暂无通知").waitFor();

  // Escape goes to the focused element, so the focus must be back in the panel before the key is
  // pressed.
  await expect.poll(() => panel.evaluate((box) => box.contains(document.activeElement))).toBe(true);
  await page.keyboard.press("Escape");
  await panel.waitFor({ state: "detached" });
});

it("ships the examples in the development build only", async () => {
  async function hasExamples(part: "pages" | "pages-development"): Promise<boolean> {
    const assets = join(await built(part), part, "assets");
    const files = await Promise.all((await readdir(assets)).map((name) => readFile(join(assets, name))));
    return files.some((file) => /Shared widgets|Taking in images|\.examples/.test(String(file)));
  }

  // The true for the development build shows that the searched texts still exist. Without it,
  // renaming them would make the false meaningless.
  expect([await hasExamples("pages"), await hasExamples("pages-development")]).toEqual([false, true]);
});

it("has a layout check that sees each kind of fault", async () => {
  const page = await openExamples();
  // One element for each fault, and the shortened text with a title, which is allowed: five cases,
  // four messages. The wide margin keeps the spilling text from also overlapping the next line.
  await page.setContent(`
    <p style="width: 40px; overflow: hidden; white-space: nowrap">cut off text</p>
    <p style="width: 40px; overflow: hidden; white-space: nowrap; text-overflow: ellipsis" title="…">titled text</p>
    <p style="width: 40px; height: 20px; border: 1px solid; margin-bottom: 60px">spilling text</p>
    <p style="margin: 0">under</p><p style="margin-top: -1em">over</p>
    <div style="width: 40px; overflow: auto"><p style="width: 80px">wide</p></div>`);

  expect(await layoutFaults(page)).toEqual([
    '"cut off text" does not fit',
    '"spilling text" does not fit',
    '"wide" scrolls sideways',
    '"under" overlaps "over"',
  ]);
});
