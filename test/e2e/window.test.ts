/*
 * Tests the frame around the pages: sidebar, toasts, navigation, theme and the fit of the layout.
 * openWindow prepares app, library and labels before it opens the page, and waits for a heading so
 * that nothing is measured on an empty window. Choices are partly made through requests to the
 * app, so the window must also follow changes that it did not make itself.
 */
import { startApp } from "@kit/app";
import { makeImages } from "@kit/images";
import { layoutFaults, WINDOWS } from "@kit/layout";
import { importFolder, makeLibrary } from "@kit/library";
import { openPage, type PageOptions } from "@kit/page";
import { tempDir } from "@kit/temp";
import type { Page } from "playwright-core";
import { expect, it } from "vitest";

async function openWindow(options: PageOptions = {}, labelNames: string[] = []) {
  const app = await startApp();
  const { shops } = await makeLibrary(app);
  for (const name of labelNames) await app.request("labels:create", { name });
  const page = await openPage(app, options);
  await page.getByRole("main").getByRole("heading").first().waitFor();
  return { app, page, shop: shops[0] };
}

/**
 * The heading is awaited because the click returns before the page has changed.
 */
async function goTo(page: Page, title: string): Promise<void> {
  await page.getByRole("navigation").getByRole("button", { name: title }).click();
  await page.getByRole("heading", { name: title, exact: true }).waitFor();
}

/** Notes every text that these elements show from now on: a look from outside could miss a short one. */
async function recordTexts(page: Page, selector: string): Promise<() => Promise<string>> {
  // The function runs in the browser and cannot see this scope, so the selector is passed in. The
  // set stays there, and the returned function reads it through the handle. Only elements present
  // now are watched; one that is added later goes unnoticed unless it lies inside them.
  const texts = await page.evaluateHandle((selector) => {
    const seen = new Set<string | null>();
    for (const element of document.querySelectorAll(selector)) {
      const observer = new MutationObserver(() => seen.add(element.textContent));
      observer.observe(element, { childList: true, characterData: true, subtree: true });
    }
    return seen;
  }, selector);
  return () => texts.evaluate((seen) => [...seen].join("\n"));
}

const isDark = (page: Page) => page.evaluate(() => document.documentElement.classList.contains("dark"));

it("shows a task's progress in the sidebar and its end in a toast", async () => {
  const { app, page, shop } = await openWindow();
  // Has to start before the import, whose progress may come and go between two looks.
  const texts = await recordTexts(page, "aside, [aria-live]");
  const folder = tempDir();
  await makeImages(folder, 60);

  await importFolder(app, folder, shop);

  // Once the closing text has been recorded, the earlier ones are in the set as well and can be
  // checked without waiting.
  await expect.poll(texts).toContain("入库任务已完成");
  // textContent joins neighbouring elements without a space, which is why the parts of the pattern
  // run together.
  expect(await texts()).toMatch(/1 个任务运行中入库 ↗运行中 \d+%/);
  expect(await page.getByRole("region", { name: "任务进度" }).count()).toBe(0);
});

it("shows a failed request as an error toast with the system's sentence, and keeps it on record", async () => {
  const { app, page } = await openWindow({ hash: "#/labels" }, ["小狗"]);
  // Sends the same request directly to learn the system's sentence. The label already exists, so
  // both attempts are refused.
  const refusal = await app.request("labels:create", { name: "小狗" }).catch((error) => error.message);

  await page.getByPlaceholder("新标签名称，回车创建").fill("小狗");
  await page.keyboard.press("Enter");

  expect(await page.getByRole("alert").textContent()).toBe(refusal);
  await page.getByRole("button", { name: "关闭提示" }).click();
  await page.getByRole("button", { name: "通知", exact: true }).click();
  expect(await page.getByRole("dialog").getByRole("listitem").textContent()).toContain(refusal);
});

it("keeps a page's draft and scroll position across navigation", async () => {
  // Forty rows are enough to need scrolling, and the two digits keep 标签 39 last if the names are
  // sorted as text.
  const names = Array.from({ length: 40 }, (_, index) => `标签 ${String(index).padStart(2, "0")}`);
  const { page } = await openWindow({ hash: "#/labels" }, names);
  const draft = page.getByPlaceholder("新标签名称，回车创建");
  const lastRow = page.getByText("标签 39", { exact: true });
  await draft.fill("还没写完");
  await lastRow.scrollIntoViewIfNeeded();
  const place = await lastRow.boundingBox();

  await goTo(page, "工作台");
  expect(await draft.isVisible()).toBe(false);
  await goTo(page, "标签管理");

  // The same box on the screen means the same scroll position.
  expect([await draft.inputValue(), await lastRow.boundingBox()]).toEqual(["还没写完", place]);
});

// The workbench is drawn at the start, before any other page was used, so its button has to change
// when the user comes back.
it("offers on the workbench the page that was used last, although the workbench was kept", async () => {
  const { page } = await openWindow();
  await goTo(page, "标签管理");
  await goTo(page, "工作台");

  await page.getByRole("button", { name: "继续上次：标签管理" }).click();

  await page.getByRole("heading", { name: "标签管理" }).waitFor();
});

it("follows the system's colour scheme until the user chooses a theme", async () => {
  const { app, page } = await openWindow({ colorScheme: "dark" });
  expect(await isDark(page)).toBe(true);
  await page.emulateMedia({ colorScheme: "light" });
  await expect.poll(() => isDark(page)).toBe(false);

  await app.request("settings:set", { theme: "dark" });
  await expect.poll(() => isDark(page)).toBe(true);
  // The round ends on light, the opposite of the chosen theme, so a window that still followed the
  // system would show it. Waiting for a frame gives such a change time to take effect.
  for (const colorScheme of ["dark", "light"] as const) {
    await page.emulateMedia({ colorScheme });
    await page.evaluate(() => new Promise(requestAnimationFrame));
  }

  expect(await isDark(page)).toBe(true);
});

it("comes up in the chosen theme without showing the system's first", async () => {
  const { app, page } = await openWindow({ colorScheme: "light" });
  await app.request("settings:set", { theme: "dark" });
  // The choice must have reached the window before the reload, which is to start from it.
  await expect.poll(() => isDark(page)).toBe(true);
  // Takes effect at the next load and runs before the page's own scripts, so it also sees the
  // first drawing.
  await page.addInitScript(() => {
    new MutationObserver(() => {
      const html = document.documentElement;
      // Notes the class once, when the sidebar first exists. An empty class, the light theme, is
      // not nullish, so ??= keeps it and a later dark cannot hide it.
      if (document.querySelector("aside")) html.dataset.firstTheme ??= html.className;
    }).observe(document, { childList: true, subtree: true });
  });

  await page.reload();

  expect(await page.locator("[data-first-theme]").getAttribute("data-first-theme")).toBe("dark");
});

it("comes up with the sidebar as it was left", async () => {
  const { page } = await openWindow();
  const sidebarWidth = async () => (await page.getByRole("complementary").boundingBox())?.width;
  expect(await sidebarWidth()).toBe(192);

  await page.getByRole("button", { name: "折叠导航" }).click();
  await page.reload();

  // From 192 pixels to 56, and the reload must not bring the wide form back.
  expect(await sidebarWidth()).toBe(56);
});

it("shows an uncaught error in one toast, and lets no request leave the machine", async () => {
  const { page } = await openWindow();

  const blockedBy = await page.evaluate(() => {
    // The promise is dropped on purpose: its rejection is the uncaught error that the toast has to
    // show.
    void fetch("https://example.com/");
    // The violation is reported in a later task, so listening after the call to fetch is early
    // enough.
    return new Promise((resolve) =>
      document.addEventListener("securitypolicyviolation", (event) => resolve(event.violatedDirective)),
    );
  });

  expect(blockedBy).toBe("connect-src");
  // textContent fails if there are two alerts, which makes this a check for a single toast as
  // well.
  expect(await page.getByRole("alert").textContent()).toMatch(/^未处理的异常：/);
});

it.each(WINDOWS)("fits $size.width × $size.height in the $colorScheme theme", async (options) => {
  // The long name has 50 characters, 10 repeated five times, to strain the row it stands in.
  const { page } = await openWindow(options, ["小狗", "出单", "一个名字特别长的标签".repeat(5)]);
  expect(await layoutFaults(page)).toEqual([]);

  await goTo(page, "标签管理");
  await page.getByText("出单", { exact: true }).waitFor();
  // The name exists already, so the refusal brings up a toast and the layout is measured with it
  // on screen.
  await page.getByPlaceholder("新标签名称，回车创建").fill("小狗");
  await page.keyboard.press("Enter");
  await page.getByRole("alert").waitFor();
  expect(await layoutFaults(page)).toEqual([]);

  // The last state combines the narrow sidebar with the open notification panel.
  await page.getByRole("button", { name: "折叠导航" }).click();
  await page.getByRole("button", { name: "通知", exact: true }).click();
  await page.getByRole("dialog").waitFor();
  expect(await layoutFaults(page)).toEqual([]);
});

it.each(WINDOWS)("fits every shared widget in $size.width × $size.height, $colorScheme", async (options) => {
  // The build and the hash come after the spread, so they win over the same options of a window.
  const { page } = await openWindow({ ...options, build: "development", hash: "#/examples" });
  expect(await layoutFaults(page)).toEqual([]);
});
