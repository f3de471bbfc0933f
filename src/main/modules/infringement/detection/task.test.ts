import { randomBytes } from "node:crypto";
import { copyFileSync, rmSync, writeFileSync } from "node:fs";
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { openTestDb } from "@kit/db";
import {
  BLACK_AND_WHITE,
  BLACK_INK,
  BLACK_LETTERING,
  DESIGNS,
  type Design,
  makeDesign,
  WHITE_LETTERING,
} from "@kit/designs";
import { cloudAnswers, startEmbeddingCloud } from "@kit/embedding-cloud";
import { failWrites } from "@kit/failing-db";
import { makeImage, makeImages, makeNearCopy } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { ADVERTISING, AIGC, type ModerationCloud } from "@kit/moderation-cloud";
import { imageTower } from "@kit/onnx";
import { addViolation, check, riskEntries, useModerationCloud, useRiskLibrary } from "@kit/risk";
import { request } from "@kit/shell";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { submitDedupeTask } from "@main/modules/dedupe";
import { dbService } from "@main/services/db";
import { embeddingService } from "@main/services/embedding";
import { computePHash, hashService, phashToHex } from "@main/services/hash";
import { settingsService } from "@main/services/settings";
import type { InfringementParams, InfringementResultItem } from "@shared/types";
import sharp from "sharp";
import { beforeEach, describe, expect, it, vi } from "vitest";
import * as riskStore from "../risk-store";
import { DesignFile } from "./design-file";
import { InfringementTask } from "./task";

let folder: string;
let design: string;
let other: string;

beforeEach(async () => {
  useRiskLibrary();
  folder = tempDir();
  [design, other] = (await makeImages(folder, 2)) as [string, string];
});

const checkDesign = async (options?: Partial<InfringementParams>) =>
  (await check([design], options)).items[0]!;
const labelsOf = ({ findings, signals }: InfringementResultItem) =>
  [...findings, ...signals].map(({ label }) => label);

const shirtHiding = ({ ink }: Design) => (ink === BLACK_INK ? "black" : "white");

function copyOfDesign(name: string): string {
  copyFileSync(design, join(folder, name));
  return join(folder, name);
}

/** An entry whose perceptual hash, all that is left of its picture, differs from the design's in so many bits. */
async function addEntryAt(distance: number): Promise<void> {
  const phash = phashToHex((await computePHash(design)) ^ ((1n << BigInt(distance)) - 1n));
  const image = { imagePath: join(folder, "lost.png"), sha256: `${distance}`, phash };
  riskStore.insert({
    source: "temu",
    verdict: "violation",
    category: "other",
    title: `${distance}`,
    ...image,
  });
}

it.each<[Partial<InfringementParams>, string]>([
  [{ paths: [] }, "没有选择任何图片"],
  [{ local: false }, "请至少开启"],
  [{ cloud: true }, "未配置阿里云 AccessKey"],
])("refuses %j", async (options, message) => {
  await expect(check([design], options)).rejects.toThrow(message);
});

describe("against the risk library", () => {
  it("calls nothing clear while there is nothing to compare with", async () => {
    const { id } = await addViolation(design);
    await request("risk:update", { ids: [id], enabled: false });

    expect(await check([design])).toMatchObject({
      coverage: "none",
      notChecked: 1,
      none: 0,
      localEntries: 0,
    });
  });

  it("finds a copy three times, a near copy by its look, and goes on after a missing file", async () => {
    await useTinyModel();
    await addViolation(design);
    const paths = [
      design,
      join(folder, "gone.png"),
      await makeNearCopy(design, join(folder, "near.jpg")),
      other,
    ];

    const summary = await check(paths);

    expect(summary).toMatchObject({
      total: 4,
      high: 2,
      none: 1,
      failed: [{ filename: "gone.png", error: "图片不存在，可能已被改名、移动或删除" }],
    });
    expect(summary.items.map(({ findings }) => findings.map(({ source }) => source))).toEqual([
      ["sha256", "phash", "vector"],
      ["phash", "vector"],
      [],
    ]);
    // The stored comparisons are reused, and not counted again.
    expect((await check(paths)).items).toEqual(summary.items);
    expect(await riskEntries()).toMatchObject([{ hitCount: 5 }]);
  });

  it("does not clear a file that cannot be decoded, but knows it by its bytes", async () => {
    await addViolation(other);
    writeFileSync(design, "no picture");
    await checkDesign();
    expect(await checkDesign()).toMatchObject({
      conclusion: "not_checked",
      coverage: "none",
      signals: [{ label: "本地比对未完成" }],
    });

    await addViolation(design);
    expect(await checkDesign()).toMatchObject({ conclusion: "high", coverage: "local_only" });
  });

  it("compares again when the library has changed, and caps a demoted entry", async () => {
    const { id } = await addViolation(design);
    await checkDesign();
    await request("risk:update", { ids: [id], demoted: true });

    const item = await checkDesign();

    expect([item.conclusion, labelsOf(item)[0]]).toEqual(["medium", "与疑似风险库图片完全相同"]);
  });

  it("applies each preset's own thresholds, whichever ran before", async () => {
    for (const distance of [13, 12, 8, 4, 2]) await addEntryAt(distance);
    const found = async (preset: InfringementParams["preset"]) =>
      (await checkDesign({ preset })).findings.map(
        ({ entryTitle, riskLevel }) => `${entryTitle} ${riskLevel}`,
      );

    expect(await found("standard")).toEqual(["2 high", "4 medium", "8 medium"]);
    expect(await found("loose")).toEqual(["2 medium", "4 medium"]);
    expect(await found("strict")).toEqual(["2 high", "4 high", "8 medium", "12 medium"]);
    expect(await found(undefined)).toEqual(["2 high", "4 medium", "8 medium"]);
  });

  it("does not condemn all black designs on transparency for one of them", async () => {
    const logo = await makeDesign(join(folder, "logo.png"), BLACK_LETTERING);
    const cat = await makeDesign(join(folder, "cat.png"), BLACK_LETTERING, { slogan: "CAT LADY" });
    await addViolation(logo);

    expect((await check([logo, cat])).items).toMatchObject([
      { phash: "0", conclusion: "high" },
      { phash: "0", conclusion: "none", signals: [] },
    ]);
  });

  it.each(DESIGNS)(
    "knows $name as a small JPG on a shirt, whichever of the two the library holds",
    async (drawn) => {
      const transparent = await makeDesign(join(folder, "transparent.png"), drawn);
      const shirts = ["white", "black"].filter((shirt) => drawn.motif || shirt !== shirtHiding(drawn));
      for (const background of shirts) {
        const flat = join(folder, `${background}.jpg`);
        await sharp(transparent).flatten({ background }).resize(240).toFile(flat);

        for (const [known, checked] of [
          [flat, transparent],
          [transparent, flat],
        ]) {
          const { id } = await addViolation(known!);
          expect((await check([checked!, other])).items).toMatchObject([
            { findings: [{ source: "phash", entryId: id }] },
            { findings: [] },
          ]);
          await request("risk:delete", { ids: [id] });
        }
      }
    },
  );

  it("says so where only the bytes could be compared", async () => {
    const blank = join(folder, "blank.png");
    await sharp(design).linear(0, 0).toFile(blank);
    const lettering = await makeDesign(join(folder, "cat.png"), BLACK_LETTERING, { slogan: "CAT LADY" });
    const notes = async () => (await check([blank, lettering])).items.map(labelsOf);
    await addViolation(other);
    expect(await notes()).toEqual([["只查了完全相同的文件"], []]);

    const lost = await addViolation(await makeDesign(join(folder, "lost.png"), BLACK_LETTERING));
    rmSync(lost.imagePath!);
    await useTinyModel();
    expect(await notes()).toEqual([["只查了完全相同的文件"], ["只查了完全相同的文件"]]);

    await request("risk:delete", { ids: [lost.id] });
    expect(await notes()).toEqual([[], []]);
  });

  it("stores nothing for a file that was saved again after its digest", async () => {
    await addViolation(other);
    const digest = hashService.sha256.bind(hashService);
    vi.spyOn(hashService, "sha256").mockImplementationOnce(async (path) => {
      const sha256 = await digest(path);
      await makeImage(design, { seed: 9 });
      return sha256;
    });

    expect(await check([design])).toMatchObject({
      items: [],
      failed: [{ error: "图片在检测期间被修改，请重新检测" }],
    });
    expect(await request("infringement:history", {})).toEqual([]);
  });

  it("judges each copy by its own name, and never raises the level for a keyword", async () => {
    await request("risk:text-create", { title: "猫", category: "text", keywords: ["狗、 Café ", " "] });
    await checkDesign();

    const { items } = await check([copyOfDesign("Cartoon_cAFÉ.png".normalize("NFD")), design]);

    expect(items).toMatchObject([
      { conclusion: "none", signals: [{ type: "keyword", label: "文件名命中「Café」" }] },
      { conclusion: "none", signals: [] },
    ]);
  });

  it("takes a stored result over when incremental, unless the very file has become a violation since", async () => {
    await addViolation(other);
    const third = (await makeImages(folder, 1, { seed: 3 }))[0]!;
    await check([design, third]);
    await addViolation(design);

    const summary = await check([copyOfDesign("copy.png"), third], { incremental: true });

    expect(summary).toMatchObject({ cacheHits: 2, high: 1, none: 1 });
    expect(summary.items[0]).toMatchObject({ filename: "copy.png", fromCache: true });
  });

  it("shows and exports no all-clear for a file that has become a violation since", async () => {
    await addViolation(other);
    const { batchId, items, scannedAt } = await check([design]);
    const { sha256 } = items[0]!;
    const shown = async () => [
      (await request("infringement:batch", { batchId }))?.items[0]?.conclusion,
      (await request("infringement:badges", { shas: [sha256] }))[sha256]?.exportGroup,
    ];
    const exportAsReady = () =>
      request("infringement:export-images", {
        items: [{ ...items[0]!, group: "ready" }],
        outputDir: tempDir(),
        organizeByGroup: false,
        scannedAt,
      });
    expect(await shown()).toEqual(["none", "ready"]);
    await exportAsReady();

    const { id } = await addViolation(design);
    expect(await shown()).toEqual(["high", "reject"]);
    await expect(exportAsReady()).rejects.toThrow("已列入风险库");

    await request("risk:update", { ids: [id], enabled: false });
    expect(await shown()).toEqual(["none", "ready"]);
  });

  it("keeps the results of a cancelled check, but no batch and no hits", async () => {
    await addViolation(design);
    const task = new InfringementTask({
      paths: Array(availableParallelism() + 6).fill(design),
      local: true,
      cloud: false,
      cloudServices: [],
    });

    await expect(runTask(task, { onProgress: ({ done }, cancel) => done > 0 && cancel() })).rejects.toThrow(
      "已取消",
    );

    expect(await request("infringement:history", {})).toMatchObject([{ conclusion: "high" }]);
    expect(await request("infringement:batches", {})).toEqual([]);
    expect(await riskEntries()).toMatchObject([{ hitCount: 0 }]);
  });
});

describe("by look", () => {
  const checkByLook = async () => {
    const { items, entriesWithoutVector } = await check([design]);
    return { isFound: items[0]!.findings.some(({ source }) => source === "vector"), entriesWithoutVector };
  };

  it("fills in the vectors once a model is installed, and says which entries have none", async () => {
    await addViolation(design);
    rmSync((await addViolation(other)).imagePath!);
    expect(await checkByLook()).toEqual({ isFound: false, entriesWithoutVector: 2 });

    await useTinyModel();

    expect(await checkByLook()).toEqual({ isFound: true, entriesWithoutVector: 1 });
  });

  it("shares with the duplicate check what either has recognised", async () => {
    await useTinyModel();
    await addViolation(design);
    const batch = tempDir();
    const [first, second] = await makeImages(batch, 2, { seed: 50 });
    const embed = vi.spyOn(embeddingService, "embedFilesWithVersion");

    await check([first!]);
    await submitDedupeTask({ folder: batch, mode: "self" }).promise;
    await check([second!]);

    expect(embed).toHaveBeenCalledTimes(2);
  });

  it("stops paying for the library's vectors once they cannot be stored", async () => {
    for (const path of await makeImages(folder, 6, { seed: 30 })) await addViolation(path);
    await check([design]);
    const { endpoint, requests } = await startEmbeddingCloud(() => cloudAnswers.aliyun(Array(512).fill(1)));
    const aliyun = { apiKey: "sk-1", apiSecret: "", apiEndpoint: endpoint, modelName: "" };
    settingsService.update({ embeddingProvider: "aliyun", embeddingCloudConfigs: { aliyun } });
    await embeddingService.reload();
    dbService.connection.pragma("max_page_count = 1");

    await expect(check([design])).rejects.toThrow("磁盘空间不足");

    // Two are under way at a time.
    expect(requests.length).toBeLessThanOrEqual(2);
  });

  it.each([false, true])(
    "never compares with another model's vectors (an entry is added first: %s)",
    async (addsEntry) => {
      await useTinyModel();
      const { id } = await addViolation(design);
      // The stand-ins all see alike, so the first one's view of the entry is made a different one.
      riskStore.putEmbedding(
        id,
        await embeddingService.embedFile(other),
        (await embeddingService.loadedSpace())!,
      );
      expect(await checkByLook()).toMatchObject({ isFound: false });

      await useTinyModel({ vision: imageTower("another") });
      if (addsEntry) await addViolation(other);

      expect(await checkByLook()).toEqual({ isFound: true, entriesWithoutVector: 0 });
    },
  );

  it("finds an entry behind any number of disabled ones that are nearer", async () => {
    await useTinyModel();
    const { id } = await addViolation(await makeNearCopy(design, join(folder, "near.jpg")));
    const [vector, space] = [
      await embeddingService.embedFile(design),
      (await embeddingService.loadedSpace())!,
    ];
    const disabled = {
      source: "temu",
      verdict: "violation",
      category: "other",
      title: "停",
      enabled: false,
    } as const;
    for (let count = 0; count < 9; count++) riskStore.putEmbedding(riskStore.insert(disabled), vector, space);

    expect((await checkDesign()).findings).toContainEqual(
      expect.objectContaining({ source: "vector", entryId: id }),
    );
  });

  it("does not reuse a result that was made while the model was away", async () => {
    await useTinyModel();
    await addViolation(design);
    await embeddingService.dispose();
    expect(await checkByLook()).toEqual({ isFound: false, entriesWithoutVector: 1 });

    await embeddingService.reload();

    expect(await checkByLook()).toEqual({ isFound: true, entriesWithoutVector: 0 });
  });
});

describe("with the cloud", () => {
  let cloud: ModerationCloud;
  const paidServices = () => cloud.paidCalls.splice(0).map(({ service }) => service);

  beforeEach(async () => {
    cloud = await useModerationCloud();
    cloud.flag(
      design,
      { label: "logo", level: "medium" },
      { label: "qrcode", level: "low", service: ADVERTISING },
    );
  });

  it("pays once for each content and service, as the preview says, and not for a known violation", async () => {
    await addViolation(other);
    const paths = [design, copyOfDesign("copy.png"), other];
    const preview = (forceCloud = false) =>
      request("infringement:cost-preview", { paths: [...paths, "gone.png"], cloud: true, forceCloud });
    expect(await preview()).toMatchObject({ total: 4, uniqueContents: 2, cloudNew: 2, estCalls: 4 });

    expect(await check(paths, { cloud: true, cloudServices: [AIGC] })).toMatchObject({
      cloudCalled: 1,
      medium: 2,
    });
    expect(paidServices()).toEqual([AIGC]);
    expect(await preview()).toMatchObject({ cacheHits: 1, cloudSupplement: 1, estCalls: 1 });

    await check(paths, { cloud: true });
    expect(paidServices()).toEqual([ADVERTISING]);
    expect(await preview()).toMatchObject({ cacheHits: 2, estCalls: 0 });
    expect(await preview(true)).toMatchObject({ cloudNew: 2, estCalls: 4 });

    await check(paths, { cloud: true, forceCloud: true });
    expect(paidServices()).toEqual([AIGC, ADVERTISING]);
    expect(await check(paths, { cloud: true, incremental: true })).toMatchObject({ cloudCalled: 0 });
  });

  it.each([false, true])(
    "still finds a violation after a check without the library (forced: %s)",
    async (forceCloud) => {
      await addViolation(other);
      const [first] = await makeImages(folder, 1, { seed: 3 });
      await addViolation(first!);
      await check([first!]);

      await check([first!, other], { local: false, cloud: true, forceCloud });

      expect(await check([first!, other])).toMatchObject({ high: 2 });
    },
  );

  it("keeps each service's answer until that service has answered again", async () => {
    await checkDesign({ cloud: true });
    await addViolation(other);
    expect(labelsOf(await checkDesign({ forceCloud: true }))).toEqual(["logo", "云端提示：qrcode"]);

    cloud.flag(design, { label: "cartoon" });
    cloud.failing.add(ADVERTISING);
    const halfAnswered = await checkDesign({ cloud: true, forceCloud: true });
    expect(halfAnswered).toMatchObject({ coverage: "full", conclusion: "high", cloudCalled: true });
    expect(labelsOf(halfAnswered)).toEqual(["cartoon", "云端提示：qrcode", "云端检测未完成"]);

    cloud.failing.clear();
    expect(labelsOf(await checkDesign({ cloud: true, forceCloud: true }))).toEqual(["cartoon"]);
  });

  it.each([
    [{ RiskLevel: "high", Result: [{ Label: "logo" }] }, "reject", []],
    [{}, "unchecked", [AIGC]],
  ])(
    "judges the stored answer %j anew, and pays only where it was none",
    async (answer, exportGroup, paid) => {
      const sha256 = await hashService.sha256(design);
      const row = { sha256, file_path: design, conclusion: "none", coverage: "cloud_only" };
      openTestDb({ infringement_results: [{ ...row, cloud_raw_json: JSON.stringify({ [AIGC]: answer }) }] });

      expect(await request("infringement:badges", { shas: [sha256] })).toMatchObject({
        [sha256]: { exportGroup },
      });
      expect(labelsOf(await checkDesign({ cloud: true, cloudServices: [AIGC] }))).toEqual(["logo"]);
      expect(paidServices()).toEqual(paid);
    },
  );

  it("shows in a past batch what a later check has found", async () => {
    await addViolation(other);
    const { batchId } = await check([design]);
    await check([design], { cloud: true });

    expect(await request("infringement:batch", { batchId })).toMatchObject({
      medium: 1,
      none: 0,
      items: [{ conclusion: "medium", coverage: "full", findings: [{ label: "logo" }] }],
    });
  });

  it("offers no all-clear of a past batch that the stored answer does not give", async () => {
    cloud.flag(design);
    const { batchId } = await check([design], { cloud: true });
    const answers = { [AIGC]: { RiskLevel: "high", Result: [{ Label: "logo" }] } };
    dbService.connection
      .prepare("UPDATE infringement_results SET cloud_raw_json = ?")
      .run(JSON.stringify(answers));

    expect(await request("infringement:batch", { batchId })).toMatchObject({
      high: 1,
      none: 0,
      items: [{ conclusion: "high", findings: [{ label: "logo" }] }],
    });
  });

  it.each([BLACK_LETTERING, WHITE_LETTERING, BLACK_AND_WHITE])("uploads $name on a ground", async (drawn) => {
    const path = await makeDesign(join(folder, "transparent.png"), drawn);

    await check([path], { cloud: true });

    const { data, info } = await sharp(cloud.uploads[0]).raw().toBuffer({ resolveWithObject: true });
    const source = await sharp(path).raw().toBuffer();
    const hiddenInk = source.filter(
      (alpha, at) => at % 4 === 3 && alpha === 255 && data[3 * (at >> 2)] === data[0],
    );
    expect([info.channels, hiddenInk.length]).toEqual([3, 0]);
  });

  it("shrinks what is larger than the service takes", async () => {
    const [width, height, channels] = [300, 200, 3] as const;
    const noise = randomBytes(width * height * channels);
    await sharp(noise, { raw: { width, height, channels } }).png().toFile(design);

    const { bytes } = await (await DesignFile.open(design)).readForUpload(50_000);

    const shrunk = await sharp(bytes).metadata();
    expect(bytes.length).toBeLessThanOrEqual(50_000);
    expect(shrunk.width / shrunk.height).toBeCloseTo(width / height, 1);
  });

  it("neither uploads nor compares a file that was saved again after its digest", async () => {
    const file = await DesignFile.open(design);
    await makeImage(design, { seed: 9 });

    await expect(file.readForUpload()).rejects.toThrow("检测期间被修改");
    await expect(file.assertUnchanged()).rejects.toThrow("检测期间被修改");
  });

  it("lets a service's finding stand when the other fails, and names the one that is missing", async () => {
    cloud.flag(design, { label: "logo" });
    cloud.failing.add(ADVERTISING);

    const { batchId, items } = await check([design], { cloud: true });

    const found = { conclusion: "high", coverage: "cloud_only", findings: [{ label: "logo" }] };
    expect(items).toMatchObject([
      { ...found, signals: [{ detail: expect.stringMatching("缺「营销素材检测」的结果") }] },
    ]);
    const preview = await request("infringement:cost-preview", { paths: [design], cloud: true });
    expect(preview).toMatchObject({ cloudSupplement: 1, estCalls: 1 });
    // As an earlier version stored it.
    const misread = JSON.stringify({ items: [{ ...items[0], conclusion: "not_checked", coverage: "none" }] });
    dbService.connection.prepare("UPDATE infringement_batches SET summary_json = ?").run(misread);
    expect(await request("infringement:batch", { batchId })).toMatchObject({ high: 1, items: [found] });
  });

  it("stops paying once a result cannot be stored", async () => {
    const paths = await makeImages(folder, 9, { seed: 20 });
    failWrites("INSERT ON infringement_results");

    await expect(check(paths, { cloud: true })).rejects.toThrow("以免继续产生云端费用");

    // Three are under way at a time.
    expect(new Set(cloud.paidCalls.map(({ sha256 }) => sha256)).size).toBeLessThanOrEqual(3);
  });

  it("calls a design unchecked after a failure, and then pays only for what is missing", async () => {
    cloud.failing.add(ADVERTISING);
    const { items, cloudCalled } = await check([other], { cloud: true });
    expect(cloudCalled).toBe(1);
    expect(items).toMatchObject([
      {
        conclusion: "not_checked",
        signals: [{ label: "云端检测未完成", detail: expect.stringContaining("（588）") }],
      },
    ]);

    expect((await check([other])).items).toMatchObject([{ conclusion: "not_checked" }]);

    cloud.failing.clear();
    expect((await check([other], { cloud: true })).items).toMatchObject([
      { conclusion: "none", coverage: "cloud_only", signals: [] },
    ]);
    expect(paidServices()).toEqual([AIGC, ADVERTISING]);
  });
});
