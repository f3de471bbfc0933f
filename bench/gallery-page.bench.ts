// The gallery as the seller meets it: the built application, a real browser, 100,000 images with thumbnails.
import { startApp } from "@kit/app";
import { built } from "@kit/built";
import { openPage } from "@kit/page";
import type { Locator } from "playwright-core";
import { prepareBigGallery } from "./big-gallery";
import { formatMs, heading, report } from "./tools";

const SEARCH_DELAY_MS = 300;

const userData = await prepareBigGallery();
await Promise.all([built("main"), built("pages")]);

heading("Gallery page: from the start of the process, at 1920 × 1080");
const started = performance.now();
const sinceStart = (what: string, aim?: string) => report(what, formatMs(performance.now() - started), aim);
const app = await startApp({ userData });
sinceStart("the main process is ready");
const page = await openPage(app, { hash: "#/gallery", size: { width: 1920, height: 1080 } });
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
await button("店铺A").waitFor();
sinceStart("the browser shows the stores");
for (const name of ["店铺A", "品类T"]) await button(name).dispatchEvent("click");
await timeChange(button("分组DOG"));
sinceStart("three clicks later, a group's pictures", "aim: under 2000 ms");

heading("Gallery page: in a group of 2,500, until the new pictures are on the screen");
await reportChange("the next page", button("下一页"));
await reportChange("240 to a page", page.getByLabel("每页张数"), "240");
await reportChange("another order", page.getByLabel("排序"), "imported_at:desc");
await reportScrolling();
await reportFilters();

heading("Gallery page: among all 100,000");
await button("全部店铺").click();
await reportFilters();

async function reportFilters(): Promise<void> {
  await reportChange("only images without labels", button("未打标"));
  await button("标签").click();
  await reportChange("a label", button(/^每7张/));
  const searchMs = await timeChange(page.getByLabel("搜索图片"), "图案 1");
  report("a search, after its delay", formatMs(searchMs - SEARCH_DELAY_MS), "aim: under 200 ms");
  await button("清除全部").click();
  await page.locator("[aria-busy=true], [role=status]").first().waitFor({ state: "detached" });
}

async function reportChange(what: string, control: Locator, value?: string): Promise<void> {
  report(what, formatMs(await timeChange(control, value)), "aim: under 200 ms");
}

/**
 * Clicks the control or gives it `value`, and waits until the query has ended and every picture in view has
 * loaded. It all happens inside the page, so that the driver's own delays are not counted.
 */
function timeChange(control: Locator, value?: string): Promise<number> {
  return control.evaluate(async (element: HTMLElement, value) => {
    const start = performance.now();
    if (value === undefined) element.click();
    else {
      // React does not notice a value that is set through the element's own property.
      Reflect.set(Object.getPrototypeOf(element), "value", value, element);
      element.dispatchEvent(new Event("change", { bubbles: true }));
    }

    const isShown = () => {
      const pictures = [...document.querySelectorAll<HTMLImageElement>("[aria-busy=false] img")];
      const inView = pictures.filter((picture) => picture.getBoundingClientRect().top < innerHeight);
      return inView.length > 0 && inView.every((picture) => picture.naturalWidth > 0);
    };
    do await new Promise(requestAnimationFrame);
    while (!isShown());
    return performance.now() - start;
  }, value);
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
