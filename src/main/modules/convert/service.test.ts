/*
 * Starts convert sessions through the same requests the page sends, and checks the canvas, bleed,
 * scaling and error messages that come back. The setup gives one store and category a size and
 * registers the handlers; a test then fills the folder before it calls start. The last test moves
 * the clock by hand to see how long a session and its staged files live.
 */
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { makeImage, makeOversizedJpeg } from "@kit/images";
import { request } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { writeTree } from "@kit/tree";
import {
  pickStageDir,
  stageFilesFromPaths,
  startTempSweeper,
  sweepStaleTempArtifacts,
} from "@main/services/staging";
import { ZERO_BLEED } from "@shared/constants";
import type { ConvertStartParams } from "@shared/types";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { convertService, registerConvertIpc } from "./index";

const MINUTE_MS = 60_000;
let folder: string;

beforeEach(() => {
  // The second category has no size, which one of the refusals below relies on.
  openTestDb({
    stores: [{ id: 1, name: "甲店" }],
    categories: [{ id: 1, name: "地垫" }, { id: 2 }],
    store_category_sizes: [{ store_id: 1, category_id: 1, width: 1000, height: 1000, bleed_top: 20 }],
  });
  registerConvertIpc();
  folder = tempDir();
});
// One test fakes the date, which must not leak into the next.
afterEach(() => void vi.useRealTimers());

const start = (params: Partial<ConvertStartParams> = {}) =>
  request("convert:start-session", { folder, storeId: 1, categoryId: 1, ...params });

it("covers the preset's canvas with each image, in scan order, and names those it cannot load", async () => {
  const root = useLibraryRoot();
  // The first takes longest.
  await makeImage(join(folder, "2.png"), { width: 3000, height: 2000 });
  // Named so that sorting by characters would put it before 2.png; the scan goes by number.
  await makeImage(join(folder, "10.jpg"), { width: 50, height: 100 });
  writeTree(folder, { "坏.png": "no picture" });

  const session = await start();

  // To cover the canvas the larger ratio wins: a preview of 1080×720 needs 1000 / 720, as 1000 /
  // 1080 would leave a gap above and below. The upright picture is 540 wide and needs 1000 / 540.
  expect(session).toMatchObject({
    storeName: "甲店",
    categoryName: "地垫",
    target: { width: 1000, height: 1000 },
    bleed: { ...ZERO_BLEED, top: 20 },
    items: [
      { name: "2.png", proxyWidth: 1080, proxyHeight: 720, scaleX: 1000 / 720, baseScaleY: 1000 / 720 },
      { name: "10.jpg", proxyWidth: 540, scaleY: 1000 / 540, proxyPath: expect.stringContaining(root) },
    ],
    skipped: [{ filename: "坏.png", reason: expect.stringContaining("图片损坏或格式不支持：坏.png") }],
  });
});

it("does not call a picture damaged that has too many pixels", async () => {
  await makeOversizedJpeg(join(folder, "巨幅.jpg"));
  // The pattern allows no 损 after the reason, so the word for damaged cannot slip in.
  await expect(start()).rejects.toThrow(/^无可加载的图片（巨幅\.jpg：图片像素过多[^损]+$/);
});

it("names the library's folder when that takes no previews, and calls no picture damaged", async () => {
  const root = useLibraryRoot();
  // A plain file stands where the folder for previews should be made.
  writeTree(root, { _proxy: "in the way" });
  await makeImage(join(folder, "a.png"));

  await expect(start()).rejects.toThrow(`图库文件夹当前不可写入（EEXIST）：${root}，`);
});

it("lets a custom size win over the preset and its bleed, also while the library's drive is away", async () => {
  const root = useLibraryRoot();
  rmSync(root, { recursive: true });
  await makeImage(join(folder, "a.png"));

  // The fraction is rounded to 300, and the preset's bleed of 20 at the top is not taken over.
  const session = await start({ customTarget: { width: 300.4, height: 200 } });

  expect(session).toMatchObject({
    storeName: "甲店",
    target: { width: 300, height: 200 },
    bleed: ZERO_BLEED,
  });
  // Starting must not create the folder of a drive that is away.
  expect(existsSync(root)).toBe(false);
});

it.each([
  [{ categoryId: null }, "未选店铺/品类时必须填写自定义目标尺寸"],
  [{ categoryId: 2 }, "目标店铺×品类尚未配置尺寸"],
  [{ customTarget: { width: '1"><image' as never, height: 1 } }, "自定义目标尺寸必须是正整数"],
  [{}, "无可加载的图片（1 张损坏或格式不支持）"],
])("refuses to start with %j", async (params, message) => {
  // The only picture is damaged, yet the first three cases complain of the size, which is thus
  // checked before loading.
  writeTree(folder, { "坏.png": "no picture" });
  await expect(start(params)).rejects.toThrow(message);
});

it("keeps a session and its staged sources while the page renews it, and sweeps both afterwards", async () => {
  // Just the date is faked; real timers keep file work and requests going.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(startTempSweeper((maxIdleMs) => convertService.sweepStaleSessions(maxIdleMs)));
  const stageDir = pickStageDir();
  await stageFilesFromPaths(stageDir, [await makeImage(join(folder, "a.png"))]);
  const { id: sessionId, items } = await start({ folder: stageDir });
  const renew = () => request("convert:update-session", { sessionId, items });
  const sweepAfter = (minutes: number) => {
    vi.advanceTimersByTime(minutes * MINUTE_MS);
    return sweepStaleTempArtifacts(120 * MINUTE_MS);
  };

  // Exactly 120 minutes of idling is still within the limit. Reading the session and renewing it
  // each start the count again, so it outlives three such waits.
  await sweepAfter(120);
  await request("convert:session", { sessionId });
  await sweepAfter(120);
  await renew();
  await sweepAfter(120);
  expect(existsSync(stageDir)).toBe(true);

  // Now 121 minutes have passed since the renewal, and the session goes.
  await sweepAfter(1);
  await expect(renew()).rejects.toThrow("会话不存在");
  // The staged folder is swept after a further wait, once no session keeps it.
  await sweepAfter(121);
  expect(existsSync(stageDir)).toBe(false);
});
