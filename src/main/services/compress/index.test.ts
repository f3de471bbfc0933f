import { noisePicture } from "@kit/images";
import { TaskCancelledError } from "@main/services/task";
import sharp from "sharp";
import { describe, expect, it } from "vitest";
import { compressPngBestEffort, compressToJpgThreshold } from "./index";

describe.each([
  [compressToJpgThreshold, 6, "无法在不明显损失质量的前提下压到 0.0M 以内（原 0.1M，建议提高阈值）"],
  [compressPngBestEffort, 4, "PNG 无法压到 0.0M 以内（原 0.1M，建议改用 JPG 格式或提高阈值）"],
])("%o", (compress, steps, message) => {
  it("does not even decode an input of exactly the threshold", async () => {
    const input = Buffer.from("no picture");
    expect(await compress(input, 10)).toEqual({ buf: input, originalBytes: 10, compressed: false });
    await expect(compress(input, 9)).rejects.toThrow();
  });

  it("gives up after its last step, or at the step before which it is cancelled", async () => {
    const input = await noisePicture(160, 160).png().toBuffer();
    let asked = 0;

    await expect(compress(input, 100, () => ++asked < 0)).rejects.toMatchObject({
      code: "E_COMPRESS_UNACHIEVABLE",
      message,
    });
    expect(asked).toBe(steps);
    await expect(compress(input, 100, () => ++asked === steps + 3)).rejects.toThrow(TaskCancelledError);
  });
});

it("makes an upright JPEG on white", async () => {
  const input = await noisePicture(64, 32).ensureAlpha(0).withMetadata({ orientation: 6 }).png().toBuffer();

  const { buf } = await compressToJpgThreshold(input, input.length - 1);

  const { format, width, height, orientation } = await sharp(buf).metadata();
  expect([format, width, height, orientation]).toEqual(["jpeg", 32, 64, undefined]);
  expect(new Set(await sharp(buf).raw().toBuffer())).toEqual(new Set([255]));
});

it.each([
  { edge: 4000, share: 0.5, expected: 2545 },
  { edge: 5000, share: 0.1, expected: 1500 },
  { edge: 1300, share: 0.9, expected: 1200 },
  { edge: 1100, share: 0.9, expected: 1100 },
])("takes $edge px to $expected when $share of the first attempt fits", async ({ edge, share, expected }) => {
  const input = await noisePicture(edge, 100).png().toBuffer();
  const firstAttempt = await compressToJpgThreshold(input, input.length - 1);
  const thresholdBytes = Math.round(firstAttempt.buf.length * share);

  const { buf } = await compressToJpgThreshold(input, thresholdBytes);

  expect(buf.length).toBeLessThanOrEqual(thresholdBytes);
  expect((await sharp(buf).metadata()).width).toBe(expected);
});

it("keeps a PNG upright, and its size and transparency", async () => {
  const turned = noisePicture(32, 64).withMetadata({ orientation: 6 });
  const input = await turned.ensureAlpha(0.5).png().toBuffer();

  const { buf } = await compressPngBestEffort(input, input.length - 1);

  expect(await sharp(buf).metadata()).toMatchObject({
    isPalette: true,
    hasAlpha: true,
    width: 64,
    height: 32,
  });
});
