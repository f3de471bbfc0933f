/*
 * Runs the upscaling service on small generated models and pictures, from the settings to the
 * pixels of the result. The tests of a local model write a model file, name it in the settings,
 * reload, and hold the answer of processBuffer against values worked out apart from the service.
 * The name of the file matters as much as its bytes, since the scale of a model is taken from its
 * path. The tests of the input call prepareInput directly with limits of their own, so they need
 * no model.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { openTestDb } from "@kit/db";
import { DESIGNS, drawDesign, strayPixels, WHITE_LETTERING } from "@kit/designs";
import { noisePicture } from "@kit/images";
import { loggedMessages } from "@kit/log";
import { waiveDigest } from "@kit/models";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { installToolModels, upscaler } from "@kit/tool-models";
import { OnnxModel } from "@main/services/onnx";
import { settingsService } from "@main/services/settings";
import { TaskCancelledError } from "@main/services/task";
import { SUPERRES_BUILTIN_MODELS } from "@shared/constants";
import { shell } from "@shell/index";
import sharp, { type Sharp } from "sharp";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { SuperResService } from "./index";
import { prepareInput } from "./input-limits";
import { detectNativeScale } from "./load";
import { RealEsrganOnnxProvider } from "./local/onnx-provider";

let service: SuperResService;

// The database comes first because loading reads the settings. The service is made anew so that no
// test inherits a loaded model, and its disposal is registered at once so that it also happens
// after a failed test.
beforeEach(() => {
  openTestDb();
  service = new SuperResService();
  afterTest(() => service.dispose());
});

// The spies sit on objects that all tests share, the global fetch and the prototype of OnnxModel,
// so a leftover one would reach into the next test.
afterEach(() => vi.restoreAllMocks());

function modelFile(name: string, bytes: Buffer): string {
  const path = join(tempDir(), name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, bytes);
  return path;
}

/**
 * Changing the setting alone loads nothing here; the reload does, and its answer says whether the
 * model is available or why not. A broken file therefore shows up in that answer and not as a
 * rejection.
 */
function useModel(name: string, bytes: Buffer) {
  settingsService.update({ superresModelPath: modelFile(name, bytes), superresDevice: "cpu" });
  return service.reload();
}

const noise = (width: number, height: number) => noisePicture(width, height).png().toBuffer();

describe("loading", () => {
  it("says what is missing or broken, and takes the built-in file when the setting names none", async () => {
    await service.init();
    await expect(service.processBuffer(await noise(8, 8), 2, "upscale")).rejects.toThrow("还没有放大组件");
    expect((await useModel("broken.onnx", Buffer.from("<html>"))).reason).toMatch(
      "放大模型加载失败：放大组件的文件无法使用，请到「设置 → 智能功能」重新下载",
    );

    await installToolModels(shell.info.userDataDir);
    // The setting now holds a folder, which counts as naming no model, so the built-in file in the
    // user-data folder is expected.
    settingsService.update({ superresModelPath: tempDir() });

    expect(await service.reload()).toEqual({
      available: true,
      modelId: "local-onnx:real-esrgan-x4plus-onnx.onnx",
      modelPath: join(shell.info.userDataDir, "superres", "real-esrgan-x4plus-onnx.onnx"),
      scales: [2, 3, 4],
      maxInputEdge: 4217,
      minInputEdge: 0,
      device: "cpu",
    });
  });

  it("finds the chosen model again after a move to another computer", async () => {
    await installToolModels(shell.info.userDataDir);
    writeFileSync(join(shell.info.userDataDir, "superres", "anime.onnx"), upscaler());
    // This path does not exist here. Only its last part, anime.onnx, can lead to the file in this
    // computer's own superres folder.
    settingsService.update({ superresModelPath: "/Users/before/Gravomi/superres/anime.onnx" });

    expect(await service.reload()).toMatchObject({
      modelId: "local-onnx:anime.onnx",
      modelPath: join(shell.info.userDataDir, "superres", "anime.onnx"),
    });
  });

  // The scale can come from the file name or, as with x3/model.onnx, from a folder. In the last
  // case the x2 folder must not win over the x4plus in the file name.
  it.each([
    ["/m/RealESRGAN_x2plus.onnx", 2],
    ["/m/x3/model.onnx", 3],
    ["/m/model_x2.onnx", 4],
    ["C:\\Users\\x2\\superres\\real-esrgan-x4plus-onnx.onnx", 4],
  ])("takes %s for a %i× model", (path, scale) => {
    expect(detectNativeScale(path)).toBe(scale);
  });

  // The test shell only pretends to be the platform, which is enough for the darwin case. The
  // linux case expects a message about cuda and is skipped unless the tests really run on Linux.
  it.for(["darwin", "linux"] as const)("falls back to the processor on %s", async (platform, { skip }) => {
    skip(platform === "linux" && process.platform !== "linux");
    installTestShell({ platform });
    const provider = new RealEsrganOnnxProvider(modelFile("m.onnx", upscaler()), 4, "auto");
    afterTest(() => provider.dispose());

    await provider.init();

    expect(provider.device).toBe("cpu");
    expect(loggedMessages("WARN")[0]).toMatch(
      platform === "darwin" ? "GPU EP 不可用（未知）" : /GPU EP 不可用.*cuda/i,
    );
  });

  it("installs a download and switches to it, and keeps it when the next one does not load", async () => {
    // The second model, because downloadModel takes the first one for an unknown id: with the
    // first, a lost id would go unnoticed.
    const anime = SUPERRES_BUILTIN_MODELS[1]!;
    // The generated bytes cannot have the digest that the constants list for the real model.
    waiveDigest(anime);
    // Starting from the cloud provider makes the switch to local-onnx visible in the settings.
    settingsService.update({ superresProvider: "aliyun" });
    vi.spyOn(globalThis, "fetch")
      .mockResolvedValueOnce(new Response(upscaler()))
      .mockResolvedValueOnce(new Response("<html>"));

    const { path } = await service.downloadModel(anime.id);
    await expect(service.downloadModel(anime.id)).rejects.toThrow("下载的模型无法加载");

    expect(settingsService.getAll()).toMatchObject({
      superresProvider: "local-onnx",
      superresModelPath: path,
    });
    // The failed download must leave no temporary file beside the model, nor replace the model
    // itself: the new file is tried out under a temporary path before the settings change.
    expect(readdirSync(dirname(path))).toEqual([`${anime.id}.onnx`]);
    expect((await service.reload()).modelId).toBe(`local-onnx:${anime.id}.onnx`);
  });
});

describe("a local model", () => {
  // The picture needs six tiles, and each output pixel depends on its neighbours up to 2 pixels
  // away. A tile that saw too little beyond its border would therefore differ from the expected
  // pixels along the seam.
  it("joins its tiles without a seam, pixel for pixel", async () => {
    const [width, height, reachPx] = [449, 225, 2];
    await useModel("m_2x.onnx", upscaler({ scale: 2, reachPx }));
    // Must be the same picture as the one passed to processBuffer below, so noisePicture has to
    // give equal pixels for equal sizes.
    const pixels = await noisePicture(width, height).raw().toBuffer();
    // Repeats the edge pixels outwards: for a width of 449, -2 becomes 0 and 450 becomes 448.
    const within = (value: number, size: number) => Math.min(size - 1, Math.max(0, value));
    const offsets = [-2, -1, 0, 1, 2];
    // What the model would give for the whole picture at once: for each channel the largest value
    // in the 5 × 5 square around the pixel. Index 1350 is pixel 450, thus x = 1, y = 1 and the
    // first channel.
    const inOnePiece = pixels.map((_, index) => {
      const [x, y] = [Math.floor(index / 3) % width, Math.floor(index / 3 / width)];
      const at = (dx: number, dy: number) =>
        pixels[(within(y + dy, height) * width + within(x + dx, width)) * 3 + (index % 3)]!;
      return Math.max(...offsets.map((dy) => Math.max(...offsets.map((dx) => at(dx, dy)))));
    });
    const expected = await sharp(inOnePiece, { raw: { width, height, channels: 3 } })
      .resize(width * 2, height * 2, { kernel: "nearest" })
      .raw()
      .toBuffer();
    const fractions: number[] = [];

    const { buf } = await service.processBuffer(await noise(width, height), 2, "upscale", (done) =>
      fractions.push(done),
    );

    expect((await sharp(buf).raw().toBuffer()).equals(expected)).toBe(true);
    // One report after each tile, in order, with the last one exactly 1.
    expect(fractions).toEqual([1, 2, 3, 4, 5, 6].map((tiles) => tiles / 6));
  });

  // An alpha of 0.2 is stored as 51, since 0.2 × 255 = 51. Grey and 16-bit inputs come back as
  // 8-bit RGBA, while an input without alpha must not gain one.
  it.each<[string, (picture: Sharp) => Sharp, number[]]>([
    ["RGB", (picture) => picture.removeAlpha().png(), [90, 90, 90]],
    ["RGBA", (picture) => picture.png(), [90, 90, 90, 51]],
    ["grey with alpha", (picture) => picture.toColourspace("b-w").png(), [90, 90, 90, 51]],
    ["16 bits", (picture) => picture.toColourspace("rgb16").png(), [90, 90, 90, 51]],
  ])("keeps the colour and the alpha of %s at a smaller scale", async (_, encode, pixel) => {
    await useModel("m.onnx", upscaler());
    const background = { r: 90, g: 90, b: 90, alpha: 0.2 };
    const input = await encode(
      sharp({ create: { width: 10, height: 6, channels: 4, background } }),
    ).toBuffer();

    const { buf } = await service.processBuffer(input, 3, "enhance");

    // At 3× the 10 × 6 input becomes 30 × 18. Every one of the 540 pixels is compared, so a darker
    // border would fail too.
    expect([...(await sharp(buf).raw().toBuffer())]).toEqual(
      Array(30 * 18)
        .fill(pixel)
        .flat(),
    );
  });

  // Yellow lettering is the white design with an ink whose channels differ (255, 212, 0), so a
  // shift in a single channel shows as well.
  it.each([...DESIGNS, { ...WHITE_LETTERING, name: "yellow lettering", ink: "#ffd400" }])(
    "draws no rim around $name",
    async (design) => {
      await useModel("m.onnx", upscaler());
      const input = await drawDesign(design, { width: 200 });

      const { buf } = await service.processBuffer(input, 4, "upscale");

      expect(await strayPixels(buf, design)).toBe(0);
    },
  );

  it("stops before the next tile when cancelled, but not for a reload", async () => {
    await useModel("m.onnx", upscaler());
    const input = await noise(700, 8);
    let tiles = 0;
    // Asks for a reload after every tile and does not wait for it. The run in progress has to keep
    // its model until it ends.
    const countAndReload = () => {
      tiles++;
      void service.reload();
    };

    const upscaling = service.processBuffer(input, 4, "upscale", countAndReload, () => tiles === 3);

    await expect(upscaling).rejects.toThrow(TaskCancelledError);
    // Exactly three tiles were done, and no warning means that the reloads did not make a run
    // fail.
    expect([tiles, loggedMessages("WARN")]).toEqual([3, []]);
  });

  it("goes on with the processor after a failed run", async () => {
    await useModel("m.onnx", upscaler());
    // Only the first run fails; later ones reach the real method. A width of 920, which is 230 ×
    // 4, shows that the picture was still finished.
    vi.spyOn(OnnxModel.prototype, "run").mockRejectedValueOnce(new Error("out of memory"));

    const { buf } = await service.processBuffer(await noise(230, 8), 4, "upscale");

    expect((await sharp(buf).metadata()).width).toBe(920);
    expect(loggedMessages("WARN")).toEqual(["[superres] GPU EP 运行失败（out of memory），切换 CPU 继续"]);
  });

  // The first name tells that the model is 2×, so 3× is refused before the picture is prepared.
  // The second passes for 4×, which would offer 3×, and only the output gives it away: 512 is
  // twice a 256-pixel tile, where 4× would give 1024.
  it.each([
    ["m_2x.onnx", "当前模型不支持 3×（支持：2）"],
    ["named-like-a-4.onnx", "模型的输出尺寸（1×3×512×512）与 4× 不符"],
  ])("refuses what the 2× model %s cannot deliver", async (name, message) => {
    await useModel(name, upscaler({ scale: 2 }));
    await expect(service.processBuffer(await noise(8, 8), 3, "upscale")).rejects.toThrow(message);
  });
});

describe("the input", () => {
  const limits = { minInputEdge: 256, maxInputEdge: 1024 };

  // The longer side decides when shrinking: 1024 / 2000 = 0.512, and 1001 × 0.512 = 512.5 rounds
  // to 513. The shorter one decides when enlarging: 256 / 200 = 1.28 turns 300 into 384, which
  // does not count as downscaled. Orientation 6 is a quarter turn, so the sides swap.
  it.each([
    { width: 2000, height: 1001, orientation: 1, expected: [1024, 513, true] },
    { width: 200, height: 300, orientation: 1, expected: [256, 384, false] },
    { width: 400, height: 300, orientation: 6, expected: [300, 400, false] },
  ])("of $width × $height, orientation $orientation, becomes $expected", async (input) => {
    const { width, height, orientation, expected } = input;
    const photo = await noisePicture(width, height).withMetadata({ orientation }).jpeg().toBuffer();

    const { buf, downscaled } = await prepareInput(photo, limits, 2);

    const prepared = await sharp(buf).metadata();
    expect([prepared.width, prepared.height, downscaled]).toEqual(expected);
  });

  // The limit shrinks 2048 × 1100 to 1024 × 550. Doubled, that is just the original size again,
  // while 3× gives 3072 × 1650.
  it("is refused when its result would be no larger than it is", async () => {
    await expect(prepareInput(await noise(2048, 1100), limits, 2)).rejects.toThrow("这张无需放大");
    expect(await prepareInput(await noise(2048, 1100), limits, 3)).toMatchObject({ downscaled: true });
  });

  // Shrinking 2000 to 1024 leaves 400 at about 205, below 256. Raising the short side to 256
  // leaves the long one at 1280, above 1024.
  it("is refused when it cannot meet both limits", async () => {
    await expect(prepareInput(await noise(2000, 400), limits, 2)).rejects.toThrow(
      "图片长宽比过大（2000×400），无法满足云端输入限制（两边均需在 256-1024px 之间）",
    );
  });
});
