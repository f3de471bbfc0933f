/*
 * Runs enlarging batches as real tasks, with a small local model or a local HTTP server that plays
 * the cloud. The tests look at names, sizes and pixels on disk, and at how a batch goes on or
 * stops after a failure. The service keeps its model between tests, so each one that runs a batch
 * sets the model up or reloads the service first.
 */
import { join } from "node:path";
import { openTestDb } from "@kit/db";
import { BLACK_LETTERING, makeDesign, WHITE_LETTERING } from "@kit/designs";
import { fillDiskDuringNextWrite } from "@kit/full-disk";
import { startHttpServer } from "@kit/http-server";
import { makeImage, makeImages, pixelAt } from "@kit/images";
import { request } from "@kit/shell";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { useToolModel } from "@kit/tool-models";
import { listFiles, writeTree } from "@kit/tree";
import { settingsService } from "@main/services/settings";
import { superResService } from "@main/services/superres";
import type { SuperResParams } from "@shared/types";
import sharp from "sharp";
import { beforeEach, expect, it, vi } from "vitest";
import { registerSuperResIpc, SuperResTask } from "./index";

// With `spy` the file functions still do their real work, while a single call can be made to fail.
vi.mock("node:fs/promises", { spy: true });

beforeEach(() => void openTestDb());

/**
 * Tests that write files must give their own `outputDir`, as the default is empty.
 */
const task = (params: Partial<SuperResParams>) =>
  new SuperResTask({ paths: [], outputDir: "", scale: 2, mode: "upscale", format: "png", ...params });

it("keeps namesakes apart, goes on after a failure, and reports every tile", async () => {
  await useToolModel(superResService);
  const [dir, outputDir] = [tempDir(), tempDir()];
  const paths = [
    await makeImage(join(dir, "cat.png"), { width: 300, height: 10 }),
    join(dir, "gone.png"),
    await makeImage(join(dir, "cat.jpg"), { width: 10 }),
  ];
  const progress: string[] = [];

  const summary = await runTask(task({ paths, outputDir }), {
    // Reports without a total are left out, as they would read like `0/0`.
    onProgress: ({ done, total }) => total > 0 && progress.push(`${done}/${total}`),
  });

  expect(summary).toMatchObject({ total: 3, succeeded: 2, downscaled: 0, failed: [{ file: "gone.png" }] });
  // The sources differ in extension, but both results are PNG and would be `cat_x2.png`, so the
  // later one gets `_2`.
  expect(listFiles(outputDir)).toEqual(["cat_x2.png", "cat_x2_2.png"]);
  expect(await sharp(join(outputDir, "cat_x2.png")).metadata()).toMatchObject({ width: 600, height: 20 });
  // Half a step shows that the picture 300 pixels wide is enlarged in two tiles. The missing file
  // still counts as done, which takes the count from 1 to 2.
  expect([...new Set(progress)]).toEqual(["0/3", "0.5/3", "1/3", "2/3", "3/3"]);
});

it("writes a JPEG on white beside a source of the same name", async () => {
  await useToolModel(superResService);
  const dir = tempDir();
  const path = join(dir, "clear.jpg");
  // PNG data under the name of a JPEG: only so can a source called `clear.jpg` be transparent.
  await sharp({ create: { width: 8, height: 8, channels: 4, background: "#00000000" } })
    .png()
    .toFile(path);

  await runTask(task({ paths: [path], outputDir: dir, format: "jpg", filenameTemplate: "{name}" }));

  // At scale 2 the 8×8 become 16×16, so this is the last pixel. The name has `_2` because the
  // source in the same folder already holds `clear.jpg`.
  expect(await pixelAt(join(dir, "clear_2.jpg"), 15, 15)).toEqual([255, 255, 255]);
  expect(await pixelAt(path, 0, 0)).toEqual([0, 0, 0, 0]);
});

it("counts no white sheet as a success", async () => {
  await useToolModel(superResService);
  const [dir, outputDir] = [tempDir(), tempDir()];
  // JPEG has no transparency and gets a white ground. White lettering vanishes on it and must be
  // reported as failed, while black lettering shows that the format itself works.
  const designs = [WHITE_LETTERING, BLACK_LETTERING];
  const paths = await Promise.all(
    designs.map((design) => makeDesign(join(dir, `${design.name}.png`), design)),
  );

  const { failed } = await runTask(task({ paths, outputDir, format: "jpg" }));

  expect(failed).toMatchObject([
    { file: "white lettering.png", error: expect.stringContaining("白底上看不见") },
  ]);
  expect(listFiles(outputDir)).toEqual(["black lettering_x2.jpg"]);
});

it("enlarges nothing more once the disk is full", async () => {
  await useToolModel(superResService);
  const [dir, outputDir] = [tempDir(), tempDir()];
  const paths = [await makeImage(join(dir, "1.png")), await makeImage(join(dir, "2.png"))];

  const { failed } = await runTask(task({ paths, outputDir }), {
    // Strikes after the total is known and before the first picture is done, so the first write is
    // the one that fails.
    onProgress: ({ done, total }) => done === 0 && total === 2 && fillDiskDuringNextWrite(),
  });

  // The first picture carries the real cause. The second is reported as not processed, since it
  // could not have been saved either.
  expect(failed).toMatchObject([
    { file: "1.png", error: "磁盘空间不足" },
    { file: "2.png", error: expect.stringContaining("没有处理") },
  ]);
  expect(listFiles(outputDir)).toEqual([]);
});

it.each([
  ["has run out of money", () => new Response("Arrears", { status: 402 })],
  ["answers what is no picture", () => Response.json({ image: btoa("oops") })],
])("keeps what a cloud has enlarged, and sends it little more once it %s", async (_, refuse) => {
  let sent = 0;
  // The first two requests get their own picture back as the enlarged one; from the third on the
  // cloud refuses.
  const { origin } = await startHttpServer(({ body }) =>
    ++sent > 2 ? refuse() : Response.json({ image: JSON.parse(body).image }),
  );
  const account = { apiKey: "sk-1", apiSecret: "", apiEndpoint: origin, modelName: "" };
  settingsService.update({
    superresProvider: "custom-http",
    superresCloudConfigs: { ...settingsService.getAll().superresCloudConfigs, "custom-http": account },
  });
  await superResService.reload();
  const outputDir = tempDir();

  const { succeeded, failed } = await runTask(task({ paths: await makeImages(tempDir(), 20), outputDir }));

  // Of 20 pictures 2 succeed and 18 fail, whether they were sent or not: those held back are
  // listed as well.
  expect([succeeded, listFiles(outputDir).length, failed.length]).toEqual([2, 2, 18]);
  expect(failed.at(-1)?.error).toContain("已停止发送");
  // The limit leaves room for several refused requests before sending stops, but not for all 20.
  expect(sent).toBeLessThan(10);
});

it("fails as a whole without a model", async () => {
  // Without the reload the service would still hold the model of an earlier test.
  await superResService.reload();
  await expect(runTask(task({}))).rejects.toMatchObject({
    code: "E_MODEL",
    message: expect.stringContaining("还没有放大组件"),
  });
});

it("answers what a path is, and never fails over it", async () => {
  registerSuperResIpc();
  const dir = writeTree(tempDir(), { "text.png": "text" });
  await makeImage(join(dir, "a.png"), { width: 4, height: 3 });

  // The empty name joins to the folder itself, which exists but is no file. The last one has the
  // extension of a picture and the content of a text, so the content decides.
  const checks = ["a.png", "", "gone.png", "text.png"].map((name) =>
    request("superres:validate-path", { path: join(dir, name) }),
  );

  expect(await Promise.all(checks)).toEqual([
    { ok: true, width: 4, height: 3 },
    { ok: false, error: "不是文件" },
    { ok: false, error: "文件不存在" },
    { ok: false, error: expect.stringContaining("不是支持的图片格式") },
  ]);
});
