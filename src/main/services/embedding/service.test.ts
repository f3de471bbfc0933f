/*
 * Runs an `EmbeddingService` on a test database, with tiny ONNX models on disk and `fetch`
 * replaced where a cloud or a download is involved. Files and settings are put in place before
 * `init`, `reload` or `selectModel`, since these load the model. What follows is read from the
 * capability, the vectors and their spec versions, the model list and the logged warnings. The
 * groups go from loading, through a change of model while requests are under way, to the vectors
 * themselves and the installation of downloads.
 */
import { readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { openTestDb } from "@kit/db";
import { cloudAnswers } from "@kit/embedding-cloud";
import { makeImage, makeImages, makeNearCopy } from "@kit/images";
import { loggedMessages } from "@kit/log";
import { byteVocabulary, installTinyModel, waiveDigest } from "@kit/models";
import { constant, imageTower, ints, model, node, textTower, value } from "@kit/onnx";
import { gate } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { vectorAt } from "@kit/vectors";
import { cosineSimilarity } from "@main/modules/dedupe/rules";
import { settingsService } from "@main/services/settings";
import { getEmbeddingModelSpec } from "@shared/constants";
import type { CloudProviderConfig, SettingsPatch } from "@shared/types";
import { shell } from "@shell/index";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type AssetKind, EmbeddingService, getStoredSpecVersion, storeSpecVersion } from "./index";
import { ClipOnnxProvider } from "./local/image-tower";

const B32 = getEmbeddingModelSpec("clip-b32q");
const B16 = getEmbeddingModelSpec("clip-b16q");

let service: EmbeddingService;

beforeEach(() => {
  openTestDb();
  service = new EmbeddingService();
  afterTest(() => service.dispose());
});

// The spies sit on `globalThis.fetch` and on a shared prototype, so a stub left in place would
// answer for the next test too.
afterEach(() => vi.restoreAllMocks());

/**
 * Installs among the downloaded files; the first test below uses `resourcesDir` instead, where the
 * shipped copy is looked for.
 */
const install = (options?: Parameters<typeof installTinyModel>[1]) =>
  installTinyModel(shell.info.userDataDir, options);
const inModels = (file: string) => join(service.modelsDir(), file);
const picture = (seed = 1) => makeImage(join(tempDir(), "design.png"), { seed });

/**
 * Fills the unnamed fields with blanks, so that a case states only the fields it is about.
 */
function cloud(provider: "aliyun" | "tencent", config: Partial<CloudProviderConfig>): SettingsPatch {
  const blank = { apiKey: "", apiSecret: "", apiEndpoint: "", modelName: "" };
  return { embeddingProvider: provider, embeddingCloudConfigs: { [provider]: { ...blank, ...config } } };
}

describe("loading", () => {
  it("works on a fresh installation from the packaged vision file, without texts", async () => {
    await installTinyModel(shell.info.resourcesDir);
    // Even an empty request is refused before `init`; the same call answers an empty list
    // afterwards.
    await expect(service.embedFiles([])).rejects.toThrow("未初始化");

    await service.init();

    expect(service.getCapability()).toStrictEqual({
      available: true,
      dim: 512,
      modelId: "clip-b32q",
      textAvailable: false,
      textLanguages: [],
      inputSize: 224,
    });
    expect(service.listModels()).toMatchObject([{ builtinVision: true }, { builtinVision: false }]);
    expect(await service.embedFiles([])).toEqual([]);
    await expect(service.embedText("dog")).rejects.toThrow("看不懂文字");
  });

  // "/" exists but is a folder, so it counts as no file at all, and a key of blanks counts as no
  // key. "volcengine" is chosen here without any stored configuration.
  it.each<[SettingsPatch, string]>([
    [{ embeddingModelId: "clip-b16q" }, `模型文件未下载（${B16.label}）`],
    [{ embeddingModelPath: "/" }, `模型文件未下载（${B32.label}）`],
    [cloud("aliyun", { apiKey: "  " }), "模型加载失败：未配置 API Key"],
    [{ embeddingProvider: "volcengine" }, "模型加载失败：未配置 API Key"],
    [cloud("aliyun", { apiKey: "sk", apiEndpoint: "胡说" }), "模型加载失败：Base URL 不是有效的网址"],
    [cloud("tencent", { apiKey: "id" }), "模型加载失败：腾讯云需要同时配置 AccessKeyId 和 SecretKey"],
  ])("says why %j is unavailable", async (patch, reason) => {
    settingsService.update(patch);

    // A failed load does not reject: `reload` resolves with the reason, and the same reason
    // rejects each later request and goes to the log.
    expect(await service.reload()).toMatchObject({ available: false, reason });
    await expect(service.embedFile(await picture())).rejects.toThrow(reason);
    expect(loggedMessages("WARN")).toContain(`[embedding] ${reason}`);
  });

  it("survives a provider that this version does not know", async () => {
    // Written straight to its key, as a leftover value would be found. It has to end in a reason,
    // not in an exception from `reload`.
    settingsService.set("embedding_provider", "foo");
    expect((await service.reload()).reason).toBe("模型加载失败：不支持的云端提供商: foo");
  });

  it.each([
    [cloud("aliyun", { apiKey: "key" }), "aliyun", ["zh", "en"]],
    [cloud("tencent", { apiKey: "id", apiSecret: "secret" }), "tencent", []],
  ])("loads a cloud provider without asking it (%#)", async (patch, vendor, textLanguages) => {
    // The local tier is set as well, to show that it affects neither the model id nor the spec
    // version while a cloud provider is chosen.
    settingsService.update({ ...patch, embeddingModelId: "clip-b16q" });

    expect(await service.reload()).toMatchObject({
      available: true,
      modelId: `cloud-${vendor}`,
      textLanguages,
    });
    expect(service.getSpecVersion()).toBe(`v3:cloud-${vendor}`);
    // `clip-b16q` is still the selected tier, but a tier is active only together with the local
    // provider.
    expect(service.listModels().map(({ active }) => active)).toEqual([false, false]);
  });

  it("goes on with images when the text tower is broken or incomplete", async () => {
    await install({ text: true });
    expect(await service.reload()).toMatchObject({ textAvailable: true, textLanguages: ["en"] });
    expect(await service.embedText("dog")).toHaveLength(512);

    // A text tower that fails to load costs the texts alone; pictures must go on working.
    await writeFile(inModels(B32.text.file), "broken");
    expect(await service.reload()).toMatchObject({
      available: true,
      textAvailable: false,
      textLanguages: [],
    });

    await rm(inModels(B32.tokenizer.merges.file));
    expect(await service.reload()).toMatchObject({ available: true, textAvailable: false });
    // Exactly one warning after both reloads: the broken tower is reported, whereas missing
    // tokenizer files just mean that there are no texts.
    expect(loggedMessages("WARN")).toEqual([expect.stringContaining("文本塔加载失败，零样本打标不可用")]);
    // `textReady` holds although the file is broken, because the list checks for its existence and
    // not its content.
    expect(service.listModels()[0]).toMatchObject({ textReady: true, tokenizerReady: false });
  });

  it("counts the user's own file for the selected tier only, and not as a download", async () => {
    const embeddingModelPath = join(tempDir(), "mine.onnx");
    await writeFile(embeddingModelPath, imageTower());
    settingsService.update({ embeddingModelId: "clip-b16q", embeddingModelPath });

    expect(await service.reload()).toMatchObject({ available: true, modelId: "clip-b16q" });
    expect(service.listModels()).toMatchObject([
      { visionReady: false, builtinVision: false, active: false },
      { visionReady: true, active: true },
    ]);
    // Choosing a tier asks for its downloaded file, which the user's own file does not replace.
    // The refusal must leave the settings untouched, hence the check of the path that follows.
    await expect(service.selectModel("clip-b16q")).rejects.toThrow(`该档位的识别组件尚未下载：${B16.label}`);
    expect(settingsService.getAll().embeddingModelPath).toBe(embeddingModelPath);

    await install();
    // An unknown id ends at the default tier, and a successful choice clears the user's own path.
    await service.selectModel("no-such-tier");
    expect(settingsService.getAll()).toMatchObject({ embeddingModelId: "clip-b32q", embeddingModelPath: "" });
  });
});

describe("changing the model", () => {
  it("ends with the newest settings when a slow load is followed by a quick one", async () => {
    await install();
    const init = vi.spyOn(ClipOnnxProvider.prototype, "init");
    const dispose = vi.spyOn(ClipOnnxProvider.prototype, "dispose");

    const slow = service.reload();
    // Waits until the first load has reached the local model. Were the settings changed earlier,
    // that load might already see the cloud provider and there would be nothing to overtake.
    await vi.waitFor(() => expect(init).toHaveBeenCalled(), { interval: 1 });
    settingsService.update(cloud("aliyun", { apiKey: "key" }));
    await Promise.all([slow, service.reload()]);

    expect(service.getCapability().modelId).toBe("cloud-aliyun");
    // The overtaken local model has to be released, and no more than once.
    expect(dispose).toHaveBeenCalledOnce();
  });

  it("lets a running embedding end on its model, and gives a later one the new model", async () => {
    await install();
    await install({ modelId: "clip-b16q" });
    await service.init();
    const paths = await makeImages(tempDir(), 8);

    const running = service.embedFilesWithVersion(paths);
    // Gives the first request a turn to start before the switch is asked for.
    await null;
    // Not awaited here, so that the next request comes in while the switch is still pending.
    const switched = service.selectModel("clip-b16q");
    const later = service.embedFilesWithVersion(paths);

    // The version travels with the vectors, so each caller can tell which model made them,
    // whatever is selected by the time they arrive.
    expect((await running).specVersion).toBe("v2-content-norm");
    expect((await later).specVersion).toBe("v3:local-clip-b16q");
    await switched;
  });

  it("does not wait for a cloud request that hangs", async () => {
    const answer = gate();
    const fetched = vi.spyOn(globalThis, "fetch").mockImplementation(async () => {
      await answer.opened;
      return cloudAnswers.aliyun([...vectorAt(1)]);
    });
    settingsService.update(cloud("aliyun", { apiKey: "key" }));
    await service.init();
    const embedding = service.embedText("狗");
    await vi.waitFor(() => expect(fetched).toHaveBeenCalled());

    // The gate opens only after this line, so a `reload` that waited for the request would never
    // return and the test would time out.
    await service.reload();

    answer.open();
    // The request outlives its provider's replacement and still delivers the cloud's vector to its
    // caller.
    expect(await embedding).toEqual(vectorAt(1));
  });

  it("gives the new model what still waits for a silent cloud", async () => {
    await install();
    const answer = gate();
    const fetched = vi.spyOn(globalThis, "fetch").mockImplementation(async () => {
      await answer.opened;
      throw new Error("请求超时");
    });
    settingsService.update(cloud("aliyun", { apiKey: "key" }));
    await service.init();
    const paths = await makeImages(tempDir(), 3);
    // Three separate requests: one reaches the cloud and is held there, the other two queue behind
    // it.
    const embeddings = Promise.allSettled(paths.map((path) => service.embedFilesWithVersion([path])));
    await vi.waitFor(() => expect(fetched).toHaveBeenCalled());

    await service.selectModel("clip-b32q");
    answer.open();

    const versions = (await embeddings).map((outcome) =>
      outcome.status === "fulfilled" ? outcome.value.specVersion : "failed",
    );
    // Sorting makes the check independent of which request failed. The one already sent gets the
    // cloud's error, and the two that waited are answered by the local model.
    expect(versions.sort()).toEqual(["failed", "v2-content-norm", "v2-content-norm"]);
    // A single call proves that the waiting requests were not sent to the cloud first.
    expect(fetched).toHaveBeenCalledOnce();
  });

  it("forgets the library's version before it hands out another model's vector", async () => {
    await install();
    await install({ modelId: "clip-b16q" });
    await service.init();
    storeSpecVersion("v2-content-norm");

    await service.embedFile(await picture());
    // A vector of the model that the library was built with leaves the stored version alone.
    expect(getStoredSpecVersion()).toBe("v2-content-norm");

    await service.selectModel("clip-b16q");
    await service.embedFile(await picture());
    // Vectors of two models cannot be compared, so the library must no longer pass for one of a
    // single version once the new model has answered.
    expect(getStoredSpecVersion()).toBeNull();
  });
});

describe("embedding", () => {
  it("gives a picture the same vector beside any others, even with a model that scales by the batch", async () => {
    await install({ vision: batchScaledTower() });
    await service.init();
    const paths = await makeImages(tempDir(), 3);

    // The comparison is exact: pictures that shared a run of this tower would shift each other's
    // values through the common mean.
    expect(await service.embedFiles(paths)).toEqual(
      await Promise.all(paths.map((path) => service.embedFile(path))),
    );
  });

  it("tells a near copy from other designs", async () => {
    await install();
    await service.init();
    const [original, ...others] = await makeImages(tempDir(), 12);
    const copy = await makeNearCopy(original!, join(tempDir(), "copy.jpg"));

    const vector = await service.embedFile(original!);
    // The copy goes in first, so the first similarity is its own and the remaining eleven belong
    // to the other designs.
    const [ofCopy, ...ofOthers] = (await service.embedFiles([copy, ...others])).map((other) =>
      cosineSimilarity(vector, other),
    );

    expect(ofCopy).toBeGreaterThan(0.95);
    expect(Math.max(...ofOthers)).toBeLessThan(0.5);
  });
});

describe("downloading", () => {
  const serve = (body: string | Buffer) =>
    vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response(body));
  // Each merge begins with "#" and each line ends in CRLF, so the count is right only if the
  // header alone is skipped and both line endings are understood.
  const merges = (count: number) => `#version: 0.2\r\n${"# b\r\n".repeat(count)}`;

  // Each case pairs a usable file with an unusable one. The bad text tower is a working model, but
  // one for images, and the two merge lists put the limit between 999 and 1000 entries.
  it.each<[AssetKind, string, string | Buffer, string | Buffer, string]>([
    ["vision", B16.vision.file, imageTower(), "<html>", ""],
    ["text", B16.text.file, textTower(), imageTower(), ""],
    [
      "vocab",
      B16.tokenizer.vocab.file,
      JSON.stringify(byteVocabulary()),
      '{"<|startoftext|>":1}',
      "vocab.json 不是",
    ],
    ["merges", B16.tokenizer.merges.file, merges(1000), merges(999), "merges.txt 不是"],
  ])(
    "installs a good %s file, and keeps it when the next one is unusable",
    async (kind, file, good, bad, why) => {
      // Starts from a complete set and removes the one file under test, so that four files are
      // expected again at the end.
      await install({ modelId: "clip-b16q", text: true });
      await rm(inModels(file));

      serve(good);
      // The tiny file does not match the expected digest and is refused for that first. The digest
      // is then waived for this file, so that the later steps reach the check of the content.
      await expect(service.downloadAsset("clip-b16q", kind)).rejects.toThrow("模型校验和不匹配");

      waiveDigest({ vision: B16.vision, text: B16.text, ...B16.tokenizer }[kind]);
      expect(await service.downloadAsset("clip-b16q", kind)).toEqual({
        path: inModels(file),
        sizeBytes: Buffer.byteLength(good),
      });

      serve(bad);
      await expect(service.downloadAsset("clip-b16q", kind)).rejects.toThrow("下载的文件无法使用");
      expect(loggedMessages("WARN").at(-1)).toContain(why);
      // A bad download must not touch the installed file, and the count of four shows that it
      // leaves no partial file beside it.
      expect(await readFile(inModels(file))).toEqual(Buffer.from(good));
      expect(await readdir(service.modelsDir())).toHaveLength(4);
    },
  );

  it("switches to the default tier after the single-file download, but only when the file loads", async () => {
    // Begins on the other tier, so that both the switch and its absence can be seen in the
    // settings.
    settingsService.update({ embeddingModelId: "clip-b16q" });

    serve("<html>");
    await expect(service.downloadModel()).rejects.toThrow("下载的模型无法加载");
    // The file that failed to load is gone again, and the selected tier has not moved.
    expect(await readdir(service.modelsDir())).toEqual([]);
    expect(settingsService.getAll().embeddingModelId).toBe("clip-b16q");

    serve(imageTower());
    await service.downloadModel("https://mirror.example/model.onnx");
    expect(service.getCapability()).toMatchObject({ available: true, modelId: "clip-b32q" });
  });
});

/** Like a quantised model, it takes one figure from all the pictures of a run. */
function batchScaledTower(): Buffer {
  // Pooling turns 224 by 224 into 14 by 14 tiles in 3 channels, which is 588 values, and the first
  // 512 become the vector. `ReduceMean` is given no axes and so averages over the batch as well,
  // which ties each vector to its neighbours in the run.
  return model({
    inputs: [value("pixels", ["batch", 3, 224, 224])],
    outputs: [value("vectors", ["batch", 512])],
    constants: [constant("from", [0]), constant("to", [512]), constant("axis", [1])],
    nodes: [
      node("AveragePool", ["pixels"], ["tiles"], ints("kernel_shape", [16, 16]), ints("strides", [16, 16])),
      node("ReduceMean", ["tiles"], ["mean"]),
      node("Sub", ["tiles", "mean"], ["centred"]),
      node("Flatten", ["centred"], ["flat"]),
      node("Slice", ["flat", "from", "to", "axis"], ["vectors"]),
    ],
  });
}
