import { spawnSync } from "node:child_process";
import { appendFileSync, existsSync, mkdirSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { afterTest } from "@kit/cleanup";
import { faultyDisk } from "@kit/faulty-disk";
import { makeImage, makeImages } from "@kit/images";
import { importFolder, makeLibrary, type Shop } from "@kit/library";
import { installTinyModel } from "@kit/models";
import { tempDir } from "@kit/temp";
import { listFiles, writeTree } from "@kit/tree";
import type { ImportSummary } from "@shared/types";
import { expect, it } from "vitest";

const MEGABYTE = 1024 * 1024;

const codes = (...seqs: number[]) => seqs.map((seq) => `A_T_DOG_${String(seq).padStart(6, "0")}`);

const filesOf = (...seqs: number[]) => [
  ...codes(...seqs).map((code) => `A/T/小狗/${code}.png`),
  ...codes(...seqs).map((code) => `_thumbnails/A/T/${code}.webp`),
];

async function detailsOf(app: TestApp, { target }: Shop) {
  const { items } = await app.request("images:list", { ...target, sortBy: "seq", limit: 100, offset: 0 });
  return Promise.all(items.map(({ id }) => app.request("images:detail", { id })));
}

/** Still a picture: decoders ignore what follows its end. */
async function makeHeavyImage(path: string, extraBytes: number): Promise<void> {
  appendFileSync(await makeImage(path, { seed: 99 }), Buffer.alloc(extraBytes));
}

it("archives a folder with its CSV metadata under consecutive codes, and then only what is new", async () => {
  const userData = tempDir();
  await installTinyModel(userData);
  const app = await startApp({ userData });
  const [shop] = (await makeLibrary(app)).shops;
  const csv = "文件名,产品ID,标题\ndesign-0001,SKU-1,小狗\ndesign-0003,SKU-3,大狗\n";
  const folder = writeTree(tempDir(), { "meta.csv": csv });
  const sources = await makeImages(folder, 3);

  // As the workbench does it: scan, read the CSV, run.
  const { files, csvFiles = [] } = await app.request("import:scan-folder", { folder });
  const rows = csvFiles.flatMap(({ content }) =>
    content
      .trim()
      .split("\n")
      .slice(1)
      .map((line) => line.split(",")),
  );
  const metaMap = Object.fromEntries(rows.map(([name, productId, title]) => [name, { productId, title }]));
  const filePaths = files.map(({ path }) => path);
  const { taskId } = await app.request("import:run-files", { filePaths, ...shop.target, metaMap });

  expect(await app.waitForTask(taskId)).toMatchObject({
    result: { total: 3, imported: 3, vectorOk: 3, failed: [] },
  });
  const details = await detailsOf(app, shop);
  expect(details).toMatchObject([
    { name: "A_T_DOG_000001", productId: "SKU-1", title: "小狗" },
    { name: "A_T_DOG_000002", productId: null, title: null },
    { name: "A_T_DOG_000003", productId: "SKU-3", title: "大狗" },
  ]);
  expect(details.map(({ absolutePath }) => readFileSync(absolutePath))).toEqual(
    sources.map((path) => readFileSync(path)),
  );

  await makeImages(folder, 2, { prefix: "autumn", seed: 4 });
  expect(await importFolder(app, folder, shop)).toMatchObject({
    total: 5,
    skippedDuplicate: 3,
    failed: [],
    importedNames: codes(4, 5),
  });
});

it("keeps what a cancelled run archived, and the next run goes on from there", async () => {
  const disk = faultyDisk({ pauseAt: "A_T_DOG_000002.webp" });
  const app = await startApp({ env: disk.env });
  const {
    root,
    shops: [shop],
  } = await makeLibrary(app);
  const folder = tempDir();
  const sources = await makeImages(folder, 5);

  const { taskId } = await app.request("import:run", { folder, ...shop.target });
  await disk.paused();
  await app.request("tasks:cancel", { taskId });
  disk.resume();

  expect(await app.waitForTask<ImportSummary>(taskId)).toMatchObject({
    status: "finished",
    result: { importedNames: codes(1, 2) },
  });
  expect(listFiles(root)).toEqual(filesOf(1, 2));
  expect(await importFolder(app, folder, shop)).toMatchObject({
    skippedDuplicate: 2,
    importedNames: codes(6, 7, 8),
  });
  expect((await detailsOf(app, shop)).map((image) => image.originalFilename)).toEqual(
    sources.map((path) => basename(path)),
  );
});

it("archives every picture, although others are exported meanwhile", async () => {
  const disk = faultyDisk({ pauseAt: "A_T_DOG_000002.webp" });
  const app = await startApp({ env: disk.env });
  const [shop] = (await makeLibrary(app, { images: 1 })).shops;
  const folder = tempDir();
  await makeImages(folder, 4, { seed: 2 });

  const { taskId } = await app.request("import:run", { folder, ...shop.target });
  await disk.paused();
  await app.request("images:export", { ids: [1], outputDir: tempDir() });
  disk.resume();

  expect(await app.waitForTask(taskId)).toMatchObject({ result: { imported: 4, failed: [] } });
});

it("names each file that it cannot archive with the reason, and archives everything else", async () => {
  const app = await startApp({ env: faultyDisk({ unreadable: "locked.png", fullAtBytes: MEGABYTE }).env });
  const {
    root,
    shops: [shop],
  } = await makeLibrary(app);
  await app.request("categories:update", { id: shop.category.id, width: 500, height: 500 });
  const folder = writeTree(tempDir(), { "text.png": "no picture" });
  await makeImages(folder, 2);
  await makeHeavyImage(join(folder, "heavy.png"), 2 * MEGABYTE);
  await makeImage(join(folder, "locked.png"), { seed: 3 });
  await makeImage(join(folder, "tall.png"), { seed: 4, width: 100, height: 200 });
  await makeImage(join(folder, "zebra.png"), { seed: 5 });

  expect(await importFolder(app, folder, shop)).toMatchObject({
    total: 7,
    skippedDuplicate: 0,
    skippedRatio: 1,
    importedNames: codes(1, 2, 4),
    failed: [
      { file: "locked.png", error: "没有访问权限" },
      {
        file: "tall.png",
        error:
          "宽高比不符：图片 100×200（比例 0.500），品类预设 500×500（比例 1.000，允差 2%）；若为含出血的交付图，请裁到成品尺寸后再导入",
      },
      { file: "text.png", error: expect.stringContaining("不是支持的图片格式") },
      { file: "heavy.png", error: "磁盘空间不足" },
    ],
  });
  expect(listFiles(root)).toEqual(filesOf(1, 2, 4));
});

it("archives a batch that is larger than the system's disk, and leaves nothing there", async ({ skip }) => {
  const userData = tempDir();
  const tempDisk = smallDisk("16m", skip, join(userData, "tmp"));
  const app = await startApp({ userData });
  const [shop] = (await makeLibrary(app)).shops;
  const folder = tempDir();
  const names = Array.from({ length: 9 }, (_, index) => `${index + 1}.png`);
  const filePaths = names.map((name) => join(folder, name)).reverse();
  for (const [index, path] of filePaths.entries()) await makeHeavyImage(path, 2 * MEGABYTE + index);

  await expect(app.request("import:stage-files", { filePaths })).rejects.toThrow("空间不足");
  const { taskId } = await app.request("import:run-files", { filePaths, ...shop.target });

  expect(await app.waitForTask(taskId)).toMatchObject({
    result: { importedNames: codes(1, 2, 3, 4, 5, 6, 7, 8, 9) },
  });
  expect((await detailsOf(app, shop)).map((image) => image.originalFilename)).toEqual(names);
  await expect.poll(() => listFiles(tempDisk)).toEqual([]);
});

it("does the same on a disk that is really full", async ({ skip }) => {
  const root = smallDisk("3m", skip);
  const app = await startApp();
  const [shop] = (await makeLibrary(app)).shops;
  await app.request("settings:set", { libraryRoot: root });
  // For sources inside the library the free space is not asked beforehand.
  const [outside, inside] = [tempDir(), join(root, "inbox")];
  await makeHeavyImage(join(outside, "big.png"), 3 * MEGABYTE);
  await makeHeavyImage(join(inside, "big.png"), 2 * MEGABYTE);
  await makeImages(inside, 2);

  await expect(importFolder(app, outside, shop)).rejects.toThrow("磁盘空间不足：需要约 4MB，剩余 0MB");
  expect(await importFolder(app, inside, shop)).toMatchObject({
    importedNames: codes(2, 3),
    failed: [{ file: "big.png", error: "磁盘空间不足" }],
  });
  expect(listFiles(root).filter((file) => !file.startsWith("inbox"))).toEqual(filesOf(2, 3));
});

it("keeps the old picture of a replacement that is killed before its commit, and finishes it next time", async () => {
  const first = await startApp();
  const { root, shops, sources } = await makeLibrary(first, { images: 1 });
  await first.stop();
  const folder = tempDir();
  const replacement = await makeImage(join(folder, "A_T_DOG_000001.jpg"), { seed: 2 });
  const params = { folder, ...shops[0].target, batchReplace: true };
  const { userData } = first;
  const killed = await startApp({ userData, env: faultyDisk({ crashAt: "A_T_DOG_000001.jpg" }).env });
  await killed.request("import:run", params);
  await killed.exited;

  const app = await startApp({ userData });
  const { taskId } = await app.request("import:run", params);

  expect(await app.waitForTask(taskId)).toMatchObject({ result: { replaced: 1, failed: [] } });
  const [image] = await detailsOf(app, shops[0]);
  expect(readFileSync(image!.absolutePath)).toEqual(readFileSync(replacement));
  const { entries } = await app.request("trash:list", {});
  expect(entries.map(({ id }) => readFileSync(join(root, id)))).toContainEqual(readFileSync(sources[0]!));
});

it("scans dropped paths, and removes staging folders on request and at the next start", async () => {
  const first = await startApp();
  const folder = writeTree(tempDir(), { "a.png": "a", "meta.csv": "文件名" });
  const paths = ["a.png", "meta.csv", "gone.png"].map((name) => join(folder, name));
  const { stageDir: released } = await first.request("import:upload-begin");
  const { stageDir: forgotten } = await first.request("import:upload-begin");

  expect(await first.request("import:scan-dropped", { paths })).toMatchObject({
    files: [{ filename: "a.png" }],
    csvFiles: await first.request("import:read-csv", { paths: paths.slice(1) }),
    skippedFiles: [{ filename: "gone.png", reason: "missing" }],
  });
  await first.request("import:cleanup-stage", { dir: released });
  expect([released, forgotten].filter(existsSync)).toEqual([forgotten]);

  await first.kill();
  await startApp({ userData: first.userData });
  expect(existsSync(forgotten)).toBe(false);
});

function smallDisk(size: string, skip: (when: boolean, note: string) => void, disk = tempDir()): string {
  mkdirSync(disk, { recursive: true });
  const { status } = spawnSync("mount", ["-t", "tmpfs", "-o", `size=${size}`, "tmpfs", disk]);
  skip(status !== 0, "needs the right to mount a small disk");
  afterTest(() => spawnSync("umount", ["--lazy", disk]));
  return disk;
}
