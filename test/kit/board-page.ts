import type { PixelSize } from "@shared/types";
import type { Locator, Page } from "playwright-core";
import type { TestApp } from "./app";
import { openPage } from "./page";

/** Opens the board with the images of `folder`, on the size preset of the library's first category. */
export async function openBoards(app: TestApp, folder: string, size: PixelSize): Promise<Page> {
  const page = await openPage(app, { hash: "#/convert", size });
  await app.shell.answerDialog(folder);
  await page.getByRole("button", { name: "选择整个文件夹" }).click();
  await page.getByLabel("店铺", { exact: true }).selectOption({ index: 1 });
  await page.getByLabel("品类", { exact: true }).selectOption({ index: 1 });
  await page.getByRole("button", { name: "进入编辑" }).click();
  await page.locator("canvas").first().waitFor({ timeout: 120_000 });
  return page;
}

/** From the frame's top-left corner (0, 0) to its bottom-right one (1, 1), and then so many pixels further. */
export type Spot = [x: number, y: number, dxPx?: number, dyPx?: number];

/** Drags with the real mouse between two spots of the board's deliver frame. */
export async function dragOnBoard(board: Locator, from: Spot, to: Spot, steps = 8): Promise<void> {
  const { mouse } = board.page();
  const end = await placeOf(board, to);
  await pressOnBoard(board, from);
  await mouse.move(end.x, end.y, { steps });
  await mouse.up();
}

export async function pressOnBoard(board: Locator, spot: Spot, button?: "middle"): Promise<void> {
  const { mouse } = board.page();
  // The canvas knows what lies under the pointer only once it has been drawn.
  await nextFrames(board.page());
  const { x, y } = await placeOf(board, spot);
  await mouse.move(x, y);
  await mouse.down({ button });
}

async function placeOf(board: Locator, [x, y, dxPx = 0, dyPx = 0]: Spot) {
  const frame = (await board.locator(".checkerboard").boundingBox())!;
  return { x: frame.x + x * frame.width + dxPx, y: frame.y + y * frame.height + dyPx };
}

export async function nextFrames(page: Page): Promise<void> {
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
}
