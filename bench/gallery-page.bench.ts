// The gallery as the seller meets it: the built application in its own window, 100,000 images with thumbnails.
import { join } from "node:path";
import { built } from "@kit/built";
import { startRealWindow } from "@kit/real-window";
import type { Locator } from "playwright-core";
import { prepareBigGallery } from "./big-gallery";
import { formatMs, heading, report } from "./tools";

const SEARCH_DELAY_MS = 300;
/** No hand is quicker. Without the pause, what is left of one step's work would count for the next. */
const BETWEEN_ACTIONS_MS = 500;

const userData = await prepareBigGallery();
const [buildDir] = await Promise.all([built("main"), built("pages")]);
const command: [string, string] = [process.execPath, join(buildDir, "main", "index.js")];

// The browser makes its profile once in the life of an installation; the start bench has that figure.
const firstStart = await startRealWindow(command, userData);
await firstStart.page.close();
await firstStart.exited;

heading("Gallery page: from the start of the process, at 1920 × 1080");
const started = performance.now();
const sinceStart = (what: string, aim?: string) => report(what, formatMs(performance.now() - started), aim);
const { page } = await startRealWindow(command, userData);
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
await page.setViewportSize({ width: 1920, height: 1080 });
sinceStart("the window shows its first screen");
const untilShown = await makePictureWait();
await clickAsTheyAppear(["归档图库", "店铺A", "品类T", "分组DOG"]);
await untilShown.evaluate((wait) => wait());
sinceStart("four clicks later, a group's pictures", "aim: under 2000 ms");

heading("Gallery page: in a group of 2,500, until the new pictures are on the screen");
await reportChange("the next page", button("下一页"));
await reportChange("240 to a page", page.getByLabel("每页张数"), "240");
await reportChange("another order", page.getByLabel("排序"), "imported_at:desc");
await reportScrolling();
await reportFilters();

heading("Gallery page: among all 100,000");
await button("全部店铺").click();
await reportFilters();

/** A function inside the page that waits until the query has ended and every picture in view has loaded. */
function makePictureWait() {
  return page.evaluateHandle(() => async () => {
    const isShown = () => {
      const pictures = [...document.querySelectorAll<HTMLImageElement>("[aria-busy=false] img")];
      const inView = pictures.filter((picture) => picture.getBoundingClientRect().top < innerHeight);
      return inView.length > 0 && inView.every((picture) => picture.naturalWidth > 0);
    };
    do await new Promise(requestAnimationFrame);
    while (!isShown());
  });
}

/** Inside the page: the driver would look for each button at ever longer intervals. */
function clickAsTheyAppear(names: string[]): Promise<void> {
  return page.evaluate(async (names) => {
    for (const name of names) {
      const find = () =>
        [...document.querySelectorAll("button")].find((one) => (one.ariaLabel ?? one.textContent) === name);
      while (!find()) await new Promise(requestAnimationFrame);
      find()!.click();
    }
  }, names);
}

async function reportFilters(): Promise<void> {
  await reportChange("only images without labels", button("未打标"));
  await button("标签").click();
  await reportChange("a label", button(/^每7张/));
  const searchMs = await timeChange(page.getByLabel("搜索图片"), "图案 1");
  report("a search, after its delay", formatMs(searchMs - SEARCH_DELAY_MS), "aim: under 200 ms");
  await button("清除全部").click();
  await page.locator("[aria-busy=true], [role=status]:not(:empty)").first().waitFor({ state: "detached" });
}

async function reportChange(what: string, control: Locator, value?: string): Promise<void> {
  report(what, formatMs(await timeChange(control, value)), "aim: under 200 ms");
}

/** Clicks the control or gives it `value`. Timed inside the page, without the driver's own delays. */
async function timeChange(control: Locator, value?: string): Promise<number> {
  await page.waitForTimeout(BETWEEN_ACTIONS_MS);
  return control.evaluate(
    async (element: HTMLElement, { value, untilShown }) => {
      const start = performance.now();
      if (value === undefined) element.click();
      else {
        // React does not notice a value that is set through the element's own property.
        Reflect.set(Object.getPrototypeOf(element), "value", value, element);
        element.dispatchEvent(new Event("change", { bubbles: true }));
      }
      await untilShown();
      return performance.now() - start;
    },
    { value, untilShown },
  );
}

async function reportScrolling(): Promise<void> {
  const frames = await page.locator("[aria-busy]").evaluate(async (grid) => {
    const frames: number[] = [];
    let last = await new Promise<number>(requestAnimationFrame);
    for (let top = 0; top < grid.scrollHeight - grid.clientHeight; top += 40) {
      grid.scrollTop = top;
      const now = await new Promise<number>(requestAnimationFrame);
      frames.push(now - last);
      last = now;
    }
    return frames.sort((a, b) => a - b);
  });
  report("scrolling through 240: the usual frame", formatMs(frames[frames.length >> 1]!));
  report("  the longest frame", formatMs(frames.at(-1)!), "aim: under 50 ms");
}
