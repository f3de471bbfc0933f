import { readdirSync } from "node:fs";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { DESIGNS, makeDesign } from "@kit/designs";
import { makePrint } from "@kit/images";
import { waiveDigest } from "@kit/models";
import { tempDir } from "@kit/temp";
import { samDecoder, samEncoder, useToolModel } from "@kit/tool-models";
import { SEGMENT_BUILTIN_MODELS } from "@shared/constants";
import { shell } from "@shell/index";
import sharp from "sharp";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { SegmentService } from "./index";
import { SamOnnxProvider } from "./sam-provider";

/**
 * Has the proportions of the 240 × 160 print below, so that its box comes back unturned.
 */
const TARGET = { width: 600, height: 400 };

let service: SegmentService;

beforeEach(() => {
  service = new SegmentService();
  afterTest(() => service.dispose());
});

// The spies sit on a shared prototype and on the global `fetch`, and would reach into later tests.
afterEach(() => vi.restoreAllMocks());

// The second picture is tall and its print off centre, so swapped axes or a wrong scale would
// show.
it.each([
  { width: 1080, height: 720, x: 540, y: 360 },
  { width: 540, height: 1080, x: 380, y: 900 },
])("finds a print at ($x, $y) of $width × $height where it is", async ({ x, y, ...size }) => {
  await useToolModel(service);
  const proxy = await makePrint(join(tempDir(), "a.jpg"), size, {
    left: x - 120,
    top: y - 80,
    width: 240,
    height: 160,
  });

  const { region } = await service.segmentRegion(proxy, [{ x, y, label: 1 }], TARGET);

  // The stand-in sees tiles of four pixels.
  const near = (value: number) => expect.toSatisfy((actual: number) => Math.abs(actual - value) <= 6);
  expect(region).toEqual({
    cx: near(x),
    cy: near(y),
    w: near(240),
    h: near(160),
    angleDeg: expect.closeTo(0, 0),
  });
});

it.each(DESIGNS)("finds a single letter of $name on transparency", async (design) => {
  await useToolModel(service);
  const proxy = await makeDesign(join(tempDir(), "a.png"), design, { slogan: "I", width: 600 });
  // The spy lets the real method run and only keeps its result.
  const decode = vi.spyOn(SamOnnxProvider.prototype, "decode");
  const inLetter = { x: 300, y: 340 };

  await service.segmentRegion(proxy, [{ ...inLetter, label: 1 }], TARGET);

  const { mask } = await decode.mock.results[0]!.value;
  const alpha = await sharp(proxy).extractChannel("alpha").raw().toBuffer();
  // Mask and alpha channel are compared by the same index, which works only while the mask has the
  // picture's size.
  const pickedGround = alpha.filter((value, index) => value === 0 && mask[index] === 1);
  // The clicked pixel must be in the mask, and fully transparent pixels in it must stay below 0.5
  // % of the picture.
  expect([mask[inLetter.y * 600 + inLetter.x], pickedGround.length / alpha.length]).toEqual([
    1,
    expect.closeTo(0, 2),
  ]);
});

it("adds up the clicks on one picture, which it encodes once", async () => {
  await useToolModel(service);
  const encode = vi.spyOn(SamOnnxProvider.prototype, "encode");
  const size = { width: 100, height: 100 };
  const [a, b] = [
    await makePrint(join(tempDir(), "a.png"), size),
    await makePrint(join(tempDir(), "b.png"), size),
  ];
  /** What the stand-in was fed, by its score. The padding point has the label -1. */
  const pick = async (proxy: string, clicks: number) => {
    const { confidence } = await service.segmentRegion(
      proxy,
      Array(clicks).fill({ x: 50, y: 50, label: 1 }),
      TARGET,
    );
    // The score starts at 0.5, or at 0.75 when an earlier mask was fed: 0.546 reads as 47 points,
    // and 0.797 as 48 points with refinement.
    const refined = confidence > 0.7;
    return { points: Math.round((confidence - (refined ? 0.75 : 0.5)) * 1000) + 1, refined };
  };

  // The order matters, as each pick builds on those before. The two refused ones must leave the
  // count at 47, or the next click would not make 48.
  expect(await pick(a, 47)).toEqual({ points: 47, refined: false });
  await expect(pick(a, 2)).rejects.toThrow("标记点数已达上限（48）");
  await expect(pick(a, 0)).rejects.toThrow("空标记笔迹");
  expect(await pick(a, 1)).toEqual({ points: 48, refined: true });
  // Deliberately not awaited: the service's queue has to run the reset before the pick that
  // follows.
  void service.resetPick();
  expect(await pick(a, 1)).toEqual({ points: 1, refined: false });
  // The reset forgets the clicks but not the embedding.
  expect(encode).toHaveBeenCalledTimes(1);
  expect(await pick(b, 1)).toEqual({ points: 1, refined: false });
  // Going to another picture and back starts the count anew.
  expect(await pick(a, 1)).toEqual({ points: 1, refined: false });
});

it("keeps neither file of a downloaded pair that does not load, and works with one that does", async () => {
  for (const half of Object.values(SEGMENT_BUILTIN_MODELS)) waiveDigest(half);
  // The first download gets an encoder in the decoder's place and must fail; the second gets a
  // proper pair.
  const served = [samEncoder(), samEncoder(), samEncoder(), samDecoder()];
  vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response(served.shift()));
  await service.init();
  // Must not reject, although no model is there yet.
  await service.resetPick();

  await expect(service.downloadModel()).rejects.toThrow("下载的模型无法加载");
  // The encoder was fine by itself, yet it has to go along with its partner.
  expect(readdirSync(join(shell.info.userDataDir, "segment"))).toEqual([]);
  await expect(service.segmentRegion("a.png", [], TARGET)).rejects.toThrow("分割模型不可用：还没有分割模型");

  // A set drops repeated progress reports and keeps the order in which the phases first came.
  const phases = new Set<string>();
  const { sizeBytes } = await service.downloadModel((phase) => phases.add(phase));

  expect([sizeBytes, ...phases]).toEqual([samEncoder().length + samDecoder().length, "encoder", "decoder"]);
  expect(service.getCapability().available).toBe(true);
});
