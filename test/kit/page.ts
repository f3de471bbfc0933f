import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { PixelSize } from "@shared/types";
import { findBrowser } from "@shell/browser/find-browser.mjs";
import { type PageSession, preparePage } from "@shell/prepare-page";
import { type Browser, chromium, type Locator, type Page } from "playwright-core";
import type { TestApp } from "./app";
import { built } from "./built";
import { afterTest } from "./cleanup";

export interface PageOptions {
  /** Such as "#/labels". */
  hash?: string;
  size?: PixelSize;
  /** Screen pixels for each CSS pixel. */
  deviceScaleFactor?: number;
  colorScheme?: "light" | "dark";
  /** Only the development build has the page of examples. */
  build?: "production" | "development";
}

const STEP_TIMEOUT_MS = 20_000;

/** Opens the built pages in a headless browser, with the real bridge to `app`. Closed after the test. */
export async function openPage(app: TestApp, options: PageOptions = {}): Promise<Page> {
  const { hash = "", size = { width: 1280, height: 800 }, colorScheme = "light", build } = options;
  const pages = build === "development" ? "pages-development" : "pages";
  const [buildDir, browser] = await Promise.all([built(pages), launchBrowser()]);
  const access = await app.call("servePages", join(buildDir, pages));

  // On macOS and Windows the trust guide would stand in front of every page.
  if (process.platform !== "linux") await app.request("first-run:mark-shown");

  const page = await browser.newPage({
    viewport: size,
    colorScheme,
    locale: "zh-CN",
    deviceScaleFactor: options.deviceScaleFactor,
  });
  page.setDefaultTimeout(STEP_TIMEOUT_MS);
  page.on("pageerror", (error) => console.error(error));
  const session = await page.context().newCDPSession(page);
  await preparePage(session as PageSession, access, await readFile(join(buildDir, "bridge.js"), "utf8"));
  await page.goto(`${access.origin}/${hash}`);
  return page;
}

/** The first, where several have that name. */
export function buttonNamed(page: Page, name: string): Locator {
  return page.getByRole("button", { name, exact: true }).first();
}

export async function pressButtons(page: Page, names: string[]): Promise<void> {
  for (const name of names) await buttonNamed(page, name).click();
}

/** Drags files or folders from the desktop onto the middle of `target`, as the browser itself reports it. */
export async function dropFiles(target: Locator, paths: string[]): Promise<void> {
  const page = target.page();
  const { x, y, width, height } = (await target.boundingBox())!;
  const drag = {
    x: x + width / 2,
    y: y + height / 2,
    data: { items: [], files: paths, dragOperationsMask: 1 },
  };
  const session = await page.context().newCDPSession(page);
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await session.send("Input.dispatchDragEvent", { type, ...drag });
  }
}

async function launchBrowser(): Promise<Browser> {
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    ignoreDefaultArgs: ["--hide-scrollbars"],
  });
  afterTest(() => browser.close());
  return browser;
}
