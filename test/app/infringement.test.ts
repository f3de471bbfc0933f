import { copyFileSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { filesContaining } from "@kit/files-containing";
import { makeImage, makeNearCopy } from "@kit/images";
import { loggedMessages } from "@kit/log";
import { installTinyModel } from "@kit/models";
import { startModerationCloud } from "@kit/moderation-cloud";
import { makeRiskPackage, zipFolder } from "@kit/risk-package";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import { classifyExportGroup } from "@shared/infringement-groups";
import { expect, it } from "vitest";

it("checks, reviews and exports a batch, pays only once, and moves the library to another machine", async () => {
  const folder = tempDir();
  const draw = (name: string, seed: number) => makeImage(join(folder, name), { seed });
  const [first, second] = [await draw("甲.png", 1), await draw("乙.png", 2)];
  const paths = [
    await makeNearCopy(first, join(folder, "近似.jpg")),
    join(folder, "误报.png"),
    await makeNearCopy(second, join(folder, "也是误报.png")),
    await draw("卡通.png", 3),
    await draw("nike风.png", 4),
  ];
  copyFileSync(second, paths[1]!);
  const cloud = await startModerationCloud();
  cloud.flag(paths[3]!, { label: "cartoon_character", level: "medium" });

  let app = await startProfile();
  await cloud.connect(app);
  const zip = zipFolder(
    makeRiskPackage([
      { picture: first, external_ref: "违规单甲" },
      { picture: second, external_ref: "违规单乙", verdict: "suspect", score: 87.5 },
      { title: "品牌词", keywords: ["Nike"] },
    ]),
  );
  expect(await importPackage(app, zip)).toMatchObject({ imported: 3, embeddingPending: 0 });

  const { items, scannedAt, batchId } = await check(app, paths);
  expect(items.map(({ conclusion }) => conclusion)).toEqual(["high", "medium", "medium", "medium", "none"]);
  expect(cloud.paidCalls).toHaveLength(8);

  const [near, falseAlarm, otherFalseAlarm, cartoon] = items.map(({ sha256 }) => sha256);
  await app.request("infringement:review", { sha256: cartoon!, review: "risk" });
  await app.request("infringement:review", {
    sha256: [near!, falseAlarm!, otherFalseAlarm!],
    review: "safe",
  });
  await app.request("infringement:review", { sha256: near!, review: "unreviewed" });

  const reviewed = (await app.request("infringement:batch", { batchId }))!.items;
  const target = { outputDir: tempDir(), scannedAt };
  const results = await app.request("infringement:export-results", {
    ...target,
    items: reviewed,
    format: "json",
  });
  const images = await app.request("infringement:export-images", {
    ...target,
    items: reviewed.map((item) => ({ ...item, group: classifyExportGroup(item) })),
    organizeByGroup: true,
  });
  expect(JSON.parse(readFileSync(results.filePath, "utf8")).items[3]).toMatchObject({
    review: "risk",
    cloudRaw: { aigcViolationDetection: { RiskLevel: "medium" } },
  });
  expect(listFiles(images.outputDir).sort()).toEqual(
    [
      "不建议上架/近似.jpg",
      "不建议上架/卡通.png",
      "可上架/误报.png",
      "可上架/也是误报.png",
      "建议抽查/nike风.png",
    ].sort(),
  );

  await app.stop();
  app = await startApp({ userData: app.userData });
  await cloud.connect(app, { enterKey: false });
  const again = await check(app, paths);
  expect(again.items[3]).toMatchObject({ conclusion: "high", coverage: "full", review: "risk" });
  expect([again.cloudCalled, cloud.paidCalls.length]).toEqual([0, 8]);
  expect(filesContaining(app.userData, cloud.config.accessKeySecret)).toEqual([]);
  expect(loggedMessages("WARN", app.userData)).toEqual([]);

  const [newest, older] = (await app.request("risk:list", { limit: 2, offset: 0, kind: "image" })).items;
  await app.request("risk:update", { ids: [newest!.id], enabled: false });
  await app.request("risk:update", { ids: [older!.id], demoted: true });
  const exported = await app.request("risk:package-export", { outputDir: tempDir() });
  const fresh = await startProfile();
  expect(await importPackage(fresh, exported.outputDir)).toMatchObject({
    imported: 4,
    negative: 2,
    warnings: [],
  });
  expect(await libraryOf(fresh)).toEqual(await libraryOf(app));
});

async function startProfile(): Promise<TestApp> {
  const userData = tempDir();
  await installTinyModel(userData);
  const app = await startApp({ userData });
  await app.request("settings:set", { riskLibraryRoot: tempDir() });
  return app;
}

async function importPackage(app: TestApp, packagePath: string) {
  await app.waitForTask((await app.request("risk:package-import", { packagePath })).taskId);
  return app.request("risk:last-package-import");
}

async function check(app: TestApp, paths: string[]) {
  const { taskId } = await app.request("infringement:run", {
    paths,
    local: true,
    cloud: true,
    cloudServices: [],
  });
  await app.waitForTask(taskId);
  return (await app.request("infringement:last-summary"))!;
}

/** Without what belongs to one machine: ids, paths, counts and history. */
async function libraryOf(app: TestApp) {
  const { items } = await app.request("risk:list", { limit: 100, offset: 0 });
  return new Set(
    items.map(
      ({ kind, source, verdict, category, title, description, keywords, score, negativeOf, ...entry }) => ({
        ...{ kind, source, verdict, category, title, description, keywords, score, negativeOf },
        switches: [entry.enabled, entry.demoted],
        fingerprints: [entry.sha256, entry.phash, entry.hasEmbedding],
        picture: entry.imagePath && readFileSync(entry.imagePath, "base64"),
      }),
    ),
  );
}
