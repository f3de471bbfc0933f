// The start as the seller meets it: the built application with its real shell, in a headless browser.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { built } from "@kit/built";
import { installTinyModel } from "@kit/models";
import { startRealWindow } from "@kit/real-window";
import { installToolModels } from "@kit/tool-models";
import type { Page } from "playwright-core";
import { prepareBigGallery } from "./big-gallery";
import { formatMs, heading, report } from "./tools";

/** Only Linux tells what another process uses. */
const HAS_PROC = process.platform === "linux";
/**
 * Linux counts processor time in ticks, as a rule 100 a second, so 37 ticks are 370 ms.
 */
const MS_PER_CLOCK_TICK = 10;

const userData = await prepareBigGallery();
const [buildDir] = await Promise.all([built("main"), built("pages")]);

heading("Start: with 100,000 images, from the start of the process to the first screen");
await reportStart("the first start, which makes the browser's profile");
await reportStart("without models", async (pid, page) => {
  await browseGallery(page);
  reportMemory("on the gallery", pid, ["aim: under 150 MB", "aim: under 550 MB"]);
});

// Only now, so that the two starts above run without models. All starts share one folder of user
// data, and each finds what the earlier ones have left in it.
await installTinyModel(userData, { text: true });
await installToolModels(userData);
await reportStart("with four new (tiny) models, which are tried out", (pid) => reportMemory("then", pid));
await reportStart("with the four models, from then on", (pid) => reportMemory("then", pid));

/**
 * Starts the application, waits for the first paint and then calls `then` while the window is
 * still open, because a process that has ended has no figures left. `then` is called on Linux
 * only, since what it reports comes from /proc.
 */
async function reportStart(what: string, then?: (pid: number, page: Page) => unknown): Promise<void> {
  const startedAt = Date.now();
  const command: [string, string] = [process.execPath, join(buildDir, "main", "index.js")];
  const { child, page, exited } = await startRealWindow(command, userData);
  report(what, formatMs((await firstPaintTime(page)) - startedAt), "aim: under 2000 ms");
  if (HAS_PROC) report("  processor time of the main process", formatMs(processorMs(child.pid!)));
  if (HAS_PROC) await then?.(child.pid!, page);
  await page.close();
  // The next start uses the same user data, so this process has to be gone first.
  await exited;
}

/** By the page's own clock, so that the time in which the driver connects is not counted. */
async function firstPaintTime(page: Page): Promise<number> {
  const time = await page.waitForFunction(() => {
    const [paint] = performance.getEntriesByName("first-contentful-paint");
    // Undefined until there is a paint, which keeps the wait going. The sum is a time of day in
    // milliseconds and can be set against `Date.now()`: an origin 800 ms after the start and a
    // paint 400 ms later make 1,200 ms.
    return paint && performance.timeOrigin + paint.startTime;
  });
  return (await time.jsonValue())!;
}

async function browseGallery(page: Page): Promise<void> {
  const click = (name: string) =>
    page.getByRole("button", { name, exact: true }).first().dispatchEvent("click");
  for (const name of ["归档图库", "店铺A", "品类T", "分组DOG", "下一页", "下一页"]) await click(name);
  // The width is 0 until the picture has loaded, and undefined while no picture matches. Both keep
  // the wait going.
  await page.waitForFunction(
    () => document.querySelector<HTMLImageElement>("[aria-busy=false] img")?.naturalWidth,
  );
}

function reportMemory(when: string, pid: number, [mainAim, wholeAim]: string[] = []): void {
  const format = (pids: number[]) =>
    `${Math.round(pids.reduce((sum, pid) => sum + proportionalMb(pid), 0))} MB`;
  report(`  ${when}, the main process holds`, format([pid]), mainAim);
  report("  and with the window's processes", format(withDescendants(pid)), wholeAim);
}

/** A page of memory that several processes share counts for each of them in part, a stranger's browser too. */
function proportionalMb(pid: number): number {
  // The kernel gives the figure in kB. A process that has ended counts as 0.
  return Number(/^Pss:\s+(\d+)/m.exec(procFile(pid, "smaps_rollup"))?.[1] ?? 0) / 1024;
}

/**
 * Finds the children by asking every process for its parent, then theirs in the same way. Names in
 * /proc that are no numbers become NaN and fail the comparison with 0; a process that has ended
 * has no parent and matches nothing.
 */
function withDescendants(pid: number): number[] {
  const children = readdirSync("/proc")
    .map(Number)
    .filter((other) => other > 0 && statOf(other).parent === pid);
  return [pid, ...children.flatMap(withDescendants)];
}

function processorMs(pid: number): number {
  return statOf(pid).clockTicks * MS_PER_CLOCK_TICK;
}

function statOf(pid: number) {
  // The name in brackets may itself hold spaces and brackets, so everything up to the last closing
  // one is cut. "42 (my app) S 7 …" becomes "S 7 …", which puts the parent, 7, at index 1.
  const fields = procFile(pid, "stat")
    .replace(/^.*\) /s, "")
    .split(" ")
    .map(Number);
  // At 11 and 12 stand the ticks spent in the program's own code and in the kernel on its behalf.
  return { parent: fields[1], clockTicks: fields[11]! + fields[12]! };
}

/** Empty for a process that has ended meanwhile. */
function procFile(pid: number, name: string): string {
  try {
    return readFileSync(`/proc/${pid}/${name}`, "utf8");
  } catch {
    return "";
  }
}
