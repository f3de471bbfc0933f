/*
 * Exercises the whole service with real image files, from choosing a model to the encoded result.
 * Each test starts with a fresh database and a service that has loaded nothing, so a test that
 * needs inference must first select or download a model. The tests of composing pass a ready mask
 * file instead and thereby show that no model is needed. Results are checked by single pixels,
 * mostly near the edges of the mask.
 */
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { openTestDb } from "@kit/db";
import { makePrint, pixelAt } from "@kit/images";
import { waiveDigest } from "@kit/models";
import { model, node, value } from "@kit/onnx";
import { tempDir } from "@kit/temp";
import { installToolModels, whiteRemover } from "@kit/tool-models";
import { settingsService } from "@main/services/settings";
import { REMOVEBG_BUILTIN_MODELS } from "@shared/constants";
import type { RemoveBgTune } from "@shared/types";
import { shell } from "@shell/index";
import sharp from "sharp";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { RemoveBgService, writeMaskCache } from "./index";

/**
 * The jpg holds only on a solid background: the composing test expects png from this same tune
 * while the background is transparent.
 */
const TUNE: RemoveBgTune = {
  alphaCutoff: 0,
  featherPx: 0,
  background: { kind: "transparent" },
  format: "jpg",
};

let service: RemoveBgService;

beforeEach(() => {
  openTestDb();
  service = new RemoveBgService();
  afterTest(() => service.dispose());
});

afterEach(() => vi.restoreAllMocks());

/**
 * The name matters, since the model's family is read from the path. The returned capability
 * carries the reason when loading fails.
 */
function useModel(name: string, bytes: Buffer) {
  const removebgModelPath = join(tempDir(), name);
  writeFileSync(removebgModelPath, bytes);
  settingsService.update({ removebgModelPath });
  return service.reload();
}

const print = async () => readFileSync(await makePrint(join(tempDir(), "a.png"), { width: 120, height: 80 }));

/** A mask for `print()` that keeps the columns from 40 to 79. */
async function stripeMask(): Promise<string> {
  // The sides must equal those of `print()`, or the cache would count as missing and the service
  // would turn to a model.
  const path = join(tempDir(), "0.mask");
  const data = new Uint8Array(120 * 80).map((_, index) => (Math.floor((index % 120) / 40) === 1 ? 255 : 0));
  await writeMaskCache(path, { data, width: 120, height: 80, channels: 1 });
  return path;
}

it.each([
  ["RMBG-1.4.onnx", "rmbg14"],
  ["my-u2net.onnx", "u2net"],
  ["model.onnx", "rmbg14"],
] as const)("runs the hand-picked file %s as %s, on the upright picture", async (name, protocol) => {
  await useModel(name, whiteRemover(protocol));
  // Orientation 6 means a quarter turn, so the stored 120 × 80 picture has to come out as 80 ×
  // 120.
  const photo = await sharp(await print())
    .withMetadata({ orientation: 6 })
    .png()
    .toBuffer();

  const { bytes, width, height } = await service.processBuffer(photo, TUNE);

  expect([width, height]).toEqual([80, 120]);
  expect([await pixelAt(bytes, 40, 85), await pixelAt(bytes, 40, 100)]).toEqual([
    [200, 0, 0, 255],
    [0, 0, 0, 0],
  ]);
});

it("says why it has no model, or no use for a model's output", async () => {
  await service.init();
  await expect(service.processBuffer(await print(), TUNE)).rejects.toThrow("还没有抠图组件");
  // A file that is no model makes reload resolve with a reason; it does not reject.
  expect((await useModel("m.onnx", Buffer.from("<html>"))).reason).toMatch(/^模型加载失败：/);

  // Three channels where the mask should have one. Both outputs share this shape, and the error
  // must name d0 although d1 comes first, because d0 is the known candidate.
  const picture = [1, 3, 320, 320];
  const outputs = ["d1", "d0"];
  const nodes = outputs.map((name) => node("Identity", ["input"], [name]));
  await useModel(
    "u2net.onnx",
    model({ inputs: [value("input", picture)], outputs: outputs.map((name) => value(name, picture)), nodes }),
  );

  await expect(service.processBuffer(await print(), TUNE)).rejects.toThrow(/d0 形状不符.*\[1,3,320,320\]/);
});

it("finds the chosen model again after a move to another computer", async () => {
  await installToolModels(shell.info.userDataDir);
  writeFileSync(join(shell.info.userDataDir, "removebg", "u2net-onnx.onnx"), whiteRemover("u2net"));
  // The folder does not exist here, but a file of the same name lies in this computer's own model
  // folder, and that one must be loaded.
  settingsService.update({ removebgModelPath: "C:\\Users\\旧用户\\Gravomi\\removebg\\u2net-onnx.onnx" });

  expect(await service.reload()).toMatchObject({
    modelId: "local-onnx:u2net-onnx.onnx",
    modelPath: join(shell.info.userDataDir, "removebg", "u2net-onnx.onnx"),
  });
});

it("installs a download and switches to it", async () => {
  waiveDigest(REMOVEBG_BUILTIN_MODELS[1]!);
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(whiteRemover("u2net")));

  const { path } = await service.downloadModel("u2net-onnx");

  expect(settingsService.getAll().removebgModelPath).toBe(path);
  expect(service.getCapability()).toEqual({
    available: true,
    modelId: "local-onnx:u2net-onnx.onnx",
    modelPath: path,
    device: "cpu",
    reason: "",
  });
  // Nothing in the test calls reload, so this works only if the download itself switched the
  // service over.
  expect((await service.processBuffer(await print(), TUNE)).width).toBe(120);
});

it.each<[Partial<RemoveBgTune>, number[][]]>([
  [
    {},
    [
      [0, 0, 0, 0],
      [200, 0, 0, 128],
    ],
  ],
  [
    { featherPx: 0.5 },
    [
      [200, 0, 0, 14],
      [200, 0, 0, 114],
    ],
  ],
  [
    { background: { kind: "solid", color: "#0000ff" }, format: "png" },
    [
      [0, 0, 255],
      [100, 0, 127],
    ],
  ],
])("composes a half-transparent picture with %j, without a model", async (tune, aroundTheEdge) => {
  // Any alpha channel is dropped first, because ensureAlpha leaves an existing one as it is and
  // would not set the half transparency.
  const source = await sharp(await print())
    .removeAlpha()
    .png()
    .toBuffer();
  const halfClear = await sharp(source)
    .ensureAlpha(128 / 255)
    .png()
    .toBuffer();

  const { bytes } = await service.processBuffer(halfClear, { ...TUNE, ...tune }, await stripeMask());

  expect((await sharp(bytes).metadata()).format).toBe("png");
  // Column 39 is the last one outside the mask and 40 the first inside. On blue, half of the red
  // 200 gives 100, and the blue shows through with 127. With the feather, 14 and 114 add up to the
  // 128 of the hard edge.
  expect([await pixelAt(bytes, 39, 40), await pixelAt(bytes, 40, 40)]).toEqual(aroundTheEdge);
});

it("refuses a cutoff that leaves nothing but haze, though it previews it", async () => {
  // At a cutoff of 255 the alpha table never gets above 3, so what remains counts as empty.
  const [source, maskPath, tune] = [await print(), await stripeMask(), { ...TUNE, alphaCutoff: 255 }];

  await expect(service.processBuffer(source, tune, maskPath)).rejects.toThrow("整张图是空的，可调低阈值");
  expect(await service.retunePreview(source, maskPath, tune)).toMatch(/^data:/);
});

it("leaves the inside of the subject opaque, whatever the feather", async () => {
  const [source, maskPath] = [await print(), await stripeMask()];
  const alphas = [];
  // Column 60 lies in the middle of the stripe, about 20 pixels from either edge, farther than the
  // widest feather tried.
  for (let featherPx = 0.5; featherPx <= 7; featherPx += 0.5) {
    const { bytes } = await service.processBuffer(source, { ...TUNE, featherPx }, maskPath);
    alphas.push((await pixelAt(bytes, 60, 40))[3]);
  }
  expect(new Set(alphas)).toEqual(new Set([255]));
});

it("previews small, and never from the picture or the mask of an earlier preview", async () => {
  const [source, maskPath] = [await print(), await stripeMask()];
  const preview = async (bytes: Buffer, tune = TUNE) => {
    // A longest edge of 60 halves the 120 × 80 print, so the pixel at 30, 20 stands for 60, 40,
    // inside the kept stripe.
    const [type, base64] = (await service.retunePreview(bytes, maskPath, tune, 60)).split(",");
    const picture = Buffer.from(base64!, "base64");
    return [type, (await sharp(picture).metadata()).height, await pixelAt(picture, 30, 20)];
  };

  expect(await preview(source)).toEqual(["data:image/png;base64", 40, [200, 0, 0, 255]]);
  expect((await preview(source, { ...TUNE, background: { kind: "solid", color: "#000000" } }))[0]).toBe(
    "data:image/jpeg;base64",
  );
  // Mask path and edge length stay the same, so only the picture's bytes can show that the kept
  // preview no longer fits. Red 200, 0, 0 turns into 55, 255, 255.
  const edited = await sharp(source).negate({ alpha: false }).toBuffer();
  expect((await preview(edited))[2]).toEqual([55, 255, 255, 255]);
  // The preview kept last is that of the edited picture, so the first one must be made anew. Its
  // mask is gone, and with no model loaded the attempt has to fail.
  rmSync(maskPath);
  await expect(preview(source)).rejects.toThrow("未初始化");
});
