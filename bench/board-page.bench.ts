/*
 * Times how smoothly the board page draws while boards are dragged, scrolled and moved by key. A
 * watcher inside the page collects frame times and drawn canvases from the start; `reportFrames`
 * empties it, runs one action and reads it back. The actions share one page, so scroll position
 * and column count carry over from one to the next.
 */
import { startApp } from "@kit/app";
import { dragOnBoard, nextFrames, openBoards } from "@kit/board-page";
import { makeImages } from "@kit/images";
import { makeLibrary } from "@kit/library";
import { tempDir } from "@kit/temp";
import { formatMs, heading, report } from "./tools";

const app = await startApp();
const { shops } = await makeLibrary(app);
const bleed = { top: 150, right: 150, bottom: 150, left: 150, mode: "mirror" } as const;
await app.request("categories:update", { id: shops[0].category.id, width: 4500, height: 5400, bleed });
const folder = tempDir();
await makeImages(folder, 300, { width: 1500, height: 1800, alpha: true });
const page = await openBoards(app, folder, { width: 1920, height: 1080 });

/** Notes the time between the page's frames, and which canvases it draws on. */
const watch = await page.evaluateHandle(() => {
  const seen = { frameTimes: [] as number[], drawn: new Set<unknown>() };
  const noteFrame = () => {
    seen.frameTimes.push(performance.now());
    requestAnimationFrame(noteFrame);
  };
  noteFrame();
  const { clearRect } = CanvasRenderingContext2D.prototype;
  // Counts a canvas as drawn when it is cleared; one outside the document is left out.
  CanvasRenderingContext2D.prototype.clearRect = function (...area) {
    if (this.canvas.isConnected) seen.drawn.add(this.canvas);
    clearRect.apply(this, area);
  };
  return seen;
});

/** Answers how many boards the work drew. */
async function reportFrames(what: string, work: () => Promise<void>): Promise<number> {
  await page.waitForFunction(
    () => document.querySelectorAll("figure").length === document.querySelectorAll("canvas").length,
  );
  await nextFrames(page);
  // `noteFrame` looks up `seen.frameTimes` anew at every frame, so it goes on in the new array,
  // and what came before the work is dropped.
  await watch.evaluate((seen) => Object.assign(seen, { frameTimes: [], drawn: new Set() }));
  await work();
  await nextFrames(page);
  // A `Set` does not come out of the page as a set, so its size is sent instead.
  const { frameTimes, drawn } = await watch.evaluate((seen) => ({ ...seen, drawn: seen.drawn.size }));

  // Gaps between neighbouring times: 100, 116 and 150 give 16 and 34, one gap fewer than there are
  // times.
  const frames = frameTimes.slice(1).map((time, index) => time - frameTimes[index]!);
  report(`${what}: longest frame`, formatMs(Math.max(...frames)), "aim: under 50 ms");
  report("  frames over 50 ms", `${frames.filter((ms) => ms > 50).length} of ${frames.length}`);
  return drawn;
}

async function scroll(stepPx: number): Promise<void> {
  // 150 turns of 100 px ask for 15,000 px; a negative step scrolls back up.
  for (let step = 0; step < 150; step++) await page.mouse.wheel(0, stepPx);
}

heading("The board page with 300 boards, at 1920 × 1080 with a mirrored bleed");
const first = page.getByRole("figure").first();
const drawn = await reportFrames("dragging a board", () => dragOnBoard(first, [0.5, 0.5], [0.9, 0.8], 120));
report("  boards drawn", String(drawn), "aim: 1");
await reportFrames("scrolling, 4 columns", () => scroll(100));
report("  boards with a canvas", String(await page.locator("canvas").count()));

await page.keyboard.press("Control+a");
await reportFrames("moving all with a held key", async () => {
  for (let press = 0; press < 40; press++) await page.keyboard.press("ArrowLeft", { delay: 30 });
});

await page.keyboard.press("Escape");
await page.getByLabel("列数").selectOption("8");
await reportFrames("scrolling, 8 columns", () => scroll(-30));
report("  boards with a canvas", String(await page.locator("canvas").count()));
