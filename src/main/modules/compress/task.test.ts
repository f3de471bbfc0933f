/*
 * Runs compressions on real image files, mostly through the channels, and compares the summary
 * with what lies in the output folder. The `compress` helper starts a run, waits for its end and
 * fetches the summary. Two cases look at limits of a run itself, no inputs and cancellation, and
 * use the task directly.
 */
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { openTestDb } from "@kit/db";
import { makeImage, makeOversizedJpeg, noisePicture } from "@kit/images";
import { request, testShell } from "@kit/shell";
import { runTask, taskEnd } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { listFiles, writeTree } from "@kit/tree";
import { sharp } from "@main/lib/sharp";
import { TaskCancelledError } from "@main/services/task";
import type { CompressParams } from "@shared/types";
import { beforeEach, expect, it } from "vitest";
import { CompressTask, registerCompressIpc } from "./index";

/**
 * In bytes, and small, so that tiny test pictures can already be too large.
 */
const THRESHOLD = 8000;

beforeEach(() => {
  openTestDb();
  registerCompressIpc();
});

/**
 * Noise hardly compresses: 64 × 64 pixels of three bytes are 12,288 bytes, which stays above the
 * threshold as a PNG.
 */
async function largePicture(path: string, side = 64): Promise<string> {
  await noisePicture(side, side).toFile(path);
  return path;
}

async function compress(params: Omit<CompressParams, "thresholdBytes">) {
  await taskEnd((await request("compress:run", { ...params, thresholdBytes: THRESHOLD })).taskId);
  return (await request("compress:last-summary"))!;
}

it("compresses, keeps or fails each input, and names them in list order", async () => {
  // `bad.png` lies above the threshold and `text.png` below it, so a file that is no image must
  // fail whether or not it needs compressing.
  const dir = writeTree(tempDir(), { "bad.png": "x".repeat(9000), "empty.png": "", "text.png": "x" });
  await makeImage(join(dir, "img_1.JPEG"));
  await makeImage(join(dir, "kept.PNG"));
  // Removes the closing 12-byte chunk of the PNG and 18 bytes before it; the header stays intact,
  // so only a full check notices.
  const cut = readFileSync(join(dir, "kept.PNG")).subarray(0, -30);
  writeFileSync(join(dir, "cut.png"), cut);
  const large = await largePicture(join(dir, "IMG_1.png"));
  await largePicture(join(dir, "huge.png"), 400);
  const outputDir = writeTree(tempDir(), { "IMG_1.jpg": "an earlier run" });
  const names = ["IMG_1.png", "img_1.JPEG", "kept.PNG", "bad.png", "huge.png", "gone.png"];
  const paths = [...names, "empty.png", "text.png", "cut.png"].map((name) => join(dir, name));

  const summary = await compress({ paths, outputDir });

  const [originalBytes, outputBytes] = [statSync(large).size, statSync(join(outputDir, "IMG_1.jpg")).size];
  // The file of the earlier run is replaced, not avoided. `img_1.JPEG` would become `img_1.jpg`,
  // which differs from `IMG_1.jpg` in case alone, so it gets the suffix `_2`.
  expect(listFiles(outputDir)).toEqual(["IMG_1.jpg", "img_1_2.jpg", "kept.PNG"]);
  expect(outputBytes).toBeLessThanOrEqual(THRESHOLD);
  // One compressed, two kept and six failed make nine. Kept files save nothing, so the total
  // saving is that of the one large picture.
  expect(summary).toMatchObject({
    total: 9,
    compressed: 1,
    kept: 2,
    savedBytes: originalBytes - outputBytes,
  });
  expect(summary.items.find(({ ratio }) => ratio)?.ratio).toBeCloseTo(1 - outputBytes / originalBytes);
  expect(Object.fromEntries(summary.failed.map(({ file, error }) => [file, error]))).toEqual({
    "bad.png": expect.stringContaining("不是支持的图片格式"),
    "huge.png": expect.stringContaining("无法在不明显损失质量的前提下压到"),
    "gone.png": "文件不存在，可能已被改名、移动或删除",
    "empty.png": expect.stringContaining("不是支持的图片格式"),
    "text.png": expect.stringContaining("不是支持的图片格式"),
    "cut.png": expect.stringContaining("不完整"),
  });
});

it("keeps a transparent design transparent, and says when it is still too large", async () => {
  const dir = tempDir();
  const paths = ["lettering.png", "noise.png", "opaque.png", "reduced.png"].map((name) => join(dir, name));
  // Without compression even a plain 64 × 64 picture with alpha takes over 16,384 bytes, so all of
  // these start above the threshold.
  const level = { compressionLevel: 0 };
  const white = { r: 255, g: 255, b: 255, alpha: 0.5 };
  await sharp({ create: { width: 64, height: 64, channels: 4, background: white } })
    .png(level)
    .toFile(paths[0]!);
  await noisePicture(150, 150).ensureAlpha(0.5).png(level).toFile(paths[1]!);
  await noisePicture(64, 64).ensureAlpha(1).png(level).toFile(paths[2]!);
  // As small as it gets already.
  const reduced = { palette: true, colours: 16, compressionLevel: 9 };
  await noisePicture(300, 300).ensureAlpha(0.5).png(reduced).toFile(paths[3]!);
  const outputDir = tempDir();

  const { items, compressed, failed } = await compress({ paths, outputDir });

  expect({ compressed, failed }).toEqual({ compressed: 4, failed: [] });
  // `opaque.png` has an alpha channel in which every pixel is solid, so it may become a JPEG. The
  // others must stay PNG.
  expect(listFiles(outputDir)).toEqual(["lettering.png", "noise.png", "opaque.jpg", "reduced.png"]);
  // A transparent picture that cannot be made small enough is still written and counts as
  // compressed; only this flag tells.
  const missed = items.filter(({ missesThreshold }) => missesThreshold);
  expect(missed.map(({ file }) => file).sort()).toEqual(["noise.png", "reduced.png"]);
  for (const { outputName, outputBytes } of items)
    expect(statSync(join(outputDir, outputName)).size).toBe(outputBytes);
  const alpha = await sharp(join(outputDir, "lettering.png")).extractChannel("alpha").raw().toBuffer();
  // An alpha of 0.5 is stored as 127.5 rounded up, so 128 must be the only value left.
  expect(new Set(alpha)).toEqual(new Set([128]));
});

it("leaves the originals as they were when it writes into their folder", async () => {
  const dir = tempDir();
  await makeImage(join(dir, "x.jpg"));
  const large = await largePicture(join(dir, "x.png"));
  const photo = join(dir, "photo.jpg");
  await noisePicture(64, 64).jpeg({ quality: 100, chromaSubsampling: "4:4:4" }).toFile(photo);
  const paths = [large, join(dir, "x.jpg"), photo];
  const before = paths.map((path) => readFileSync(path));

  await compress({ paths, outputDir: dir });

  // `x.png` would become `x.jpg`, but that is an input, so the output is `x_2.jpg`; `photo.jpg`
  // gives way in the same manner. The small `x.jpg` is kept where it is, without a second copy.
  expect(listFiles(dir)).toEqual(["photo.jpg", "photo_2.jpg", "x.jpg", "x.png", "x_2.jpg"]);
  expect(paths.map((path) => readFileSync(path))).toEqual(before);
});

// The picture fails as one entry of the summary; the run itself still ends normally.
it("refuses an outside picture above the decoder's pixel limit", async () => {
  const path = await makeOversizedJpeg(join(tempDir(), "bomb.jpg"));

  const { failed } = await compress({ paths: [path], outputDir: tempDir() });

  expect(failed).toEqual([{ file: "bomb.jpg", error: expect.stringContaining("像素过多") }]);
});

it("fails without inputs, and starts no further one after a cancellation", async () => {
  const dir = tempDir();
  await makeImage(join(dir, "a.png"));
  const params = { outputDir: tempDir(), thresholdBytes: THRESHOLD, filenameTemplate: "{n}" };
  await expect(runTask(new CompressTask({ ...params, paths: [] }))).rejects.toMatchObject({
    code: "E_NO_SELECTED",
  });

  const task = new CompressTask({ ...params, paths: Array(5).fill(join(dir, "a.png")) });
  // Cancels as soon as one input is done. The second one still leaves its output, while the third
  // to fifth must leave none.
  const running = runTask(task, { onProgress: ({ done }, cancel) => done > 0 && cancel() });

  await expect(running).rejects.toThrow(TaskCancelledError);
  expect(listFiles(params.outputDir)).toEqual(["001.png", "002.png"]);
});

it("reveals an output of the last run, and no path", async () => {
  const reveal = (name: string) => request("compress:reveal-item", { name });
  await expect(reveal("a.png")).rejects.toMatchObject({ code: "E_NO_RESULT" });
  const outputDir = tempDir();
  // The name without its extension is `wow..`, and `{n}` adds `001`. Dots inside a name are fine;
  // only names that work as paths are refused.
  await compress({
    paths: [await makeImage(join(tempDir(), "wow...png"))],
    outputDir,
    filenameTemplate: "{name}{n}",
  });

  for (const name of ["..", "sub/a.jpg", "sub\\a.jpg"])
    await expect(reveal(name)).rejects.toThrow("非法文件名");
  await reveal("wow..001.png");

  // A single entry: none of the refused names may have reached the system.
  expect(testShell().opened).toEqual([{ kind: "reveal", target: join(outputDir, "wow..001.png") }]);
});
