/*
 * Drives the compress, superres and removebg pages end to end: a folder of generated pictures is
 * dropped in, an output folder is chosen, and both the page text and the written files are
 * checked. openTool does the shared setup and returns the page with fresh temp folders, so the
 * tests share no state. Pictures must lie in sourceDir before dropFolderAndChooseOutput runs,
 * because the start buttons carry the number of images taken in.
 */
import { statSync } from "node:fs";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { makeImage, makePrint, noisePicture, pixelAt } from "@kit/images";
import { layoutFaults } from "@kit/layout";
import { dropFiles, openPage } from "@kit/page";
import { tempDir } from "@kit/temp";
import { installToolModels } from "@kit/tool-models";
import { listFiles, writeTree } from "@kit/tree";
import sharp from "sharp";
import { expect, it } from "vitest";

/**
 * Models go into userData before the app starts on it; with installed set to false they are left
 * out, so that a test can meet the download offer first.
 */
async function openTool(route: string, { installed = true } = {}) {
  const [userData, sourceDir, outputDir] = [tempDir(), tempDir(), tempDir()];
  if (installed) await installToolModels(userData);
  const app = await startApp({ userData });
  await app.request("first-run:complete-onboarding", {});
  const page = await openPage(app, { hash: `#/${route}`, size: { width: 1024, height: 640 } });
  const click = (name: string) => page.getByRole("button", { name, exact: true }).click();

  async function dropFolderAndChooseOutput(): Promise<void> {
    await dropFiles(page.getByText("选择图片（可多选）或整个文件夹"), [sourceDir]);
    // The answer has to be set before the click, since the click opens the dialog that needs it.
    await app.shell.answerDialog(outputDir);
    await click("浏览…");
  }
  return { app, page, click, sourceDir, outputDir, userData, dropFolderAndChooseOutput };
}

it("compresses a dropped folder and tells what became of each image", async () => {
  const { app, page, click, sourceDir, outputDir, dropFolderAndChooseOutput } = await openTool("compress");
  await noisePicture(300, 300).toFile(join(sourceDir, "大图.png"));
  await makeImage(join(sourceDir, "small.png"));
  // 200,000 bytes of text under a .png name: over the size threshold, yet impossible to decode,
  // which makes it the one failure.
  writeTree(sourceDir, { "broken.png": "x".repeat(200_000) });

  await dropFolderAndChooseOutput();
  // 0.01 is below what the field accepts; it reads 0.1 once the run is over, and the output is
  // measured against that value.
  await page.getByLabel("目标大小阈值").fill("0.01");
  await click("开始压缩（3）");

  await page
    .getByText(/^共 3 张 · 压缩 1 · 原样保留 1 · 失败 1 · 节省 [\d.]+ KB（[\d.]+%） · 输出目录/)
    .waitFor();
  expect(await page.getByLabel("目标大小阈值").inputValue()).toBe("0.1");
  // The text is also the beginning of the alert's message, so a count of 1 means that the page
  // tells of the end just once.
  expect(await page.getByText("压缩任务已完成").count()).toBe(1);
  await page.getByRole("alert").getByText("压缩任务已完成，1 张失败").waitFor();
  expect(await layoutFaults(page)).toEqual([]);
  expect(listFiles(outputDir)).toEqual(["small.png", "大图.jpg"]);
  // 0.1 MB is 0.1 × 1,048,576 = 104,857.6 bytes, rounded up.
  expect(statSync(join(outputDir, "大图.jpg")).size).toBeLessThanOrEqual(104_858);

  await click("开始压缩（3）");
  // The first run left two outputs, the failed image none, so a second run over three images
  // threatens just two files.
  await page.getByText("这个文件夹里有 2 个同名文件（small.png、大图.jpg），继续会替换它们。").waitFor();
  await click("取消");

  await click("显示");
  await expect.poll(app.shell.opened).toEqual([{ kind: "reveal", target: join(outputDir, "大图.jpg") }]);
  // The chosen output folder survives a reload, the result list does not.
  await page.reload();
  await page.getByTitle(outputDir).waitFor();
  expect(await page.getByText("本次压缩结果").count()).toBe(0);
});

it("offers the upscaling component until it is there, then enlarges a dropped folder", async () => {
  const tool = await openTool("superres", { installed: false });
  const { app, page, click, sourceDir, outputDir } = tool;
  await makeImage(join(sourceDir, "cat.png"), { width: 30, height: 20 });
  await page.getByRole("button", { name: "下载本机组件（约 64MB）" }).waitFor();
  await installToolModels(tool.userData);
  await app.request("settings:set", { superresProvider: "local-onnx" });

  await tool.dropFolderAndChooseOutput();
  await page.getByLabel("放大倍数").selectOption("3×");
  await page.getByLabel("格式").selectOption("JPG（白底）");
  await click("开始放大（1）");
  await page.getByText("放大倍数：3×；模式：仅放大；格式：JPG").waitFor();
  await click("开始处理（1 张）");

  await page.getByText(`共 1 张 · 成功 1 · 输出目录 ${outputDir}`).waitFor();
  expect(await layoutFaults(page)).toEqual([]);
  // 30×20 enlarged 3× gives 90×60, and the factor goes into the file name.
  expect(await sharp(join(outputDir, "cat_x3.jpg")).metadata()).toMatchObject({
    format: "jpeg",
    width: 90,
    height: 60,
  });

  const config = { apiKey: "key", apiSecret: "secret", apiEndpoint: "", modelName: "" };
  await app.request("settings:set", {
    superresProvider: "volcengine",
    superresCloudConfigs: { volcengine: config },
  });
  // This provider offers 2× only, so the 3× chosen earlier must give way; the summary below shows
  // that it did.
  await expect.poll(() => page.getByLabel("放大倍数").locator("option").allTextContents()).toEqual(["2×"]);
  await click("开始放大（1）");
  await page.getByText("放大倍数：2×").waitFor();
});

it("cuts out a dropped folder, and retunes one result onto a colour", async () => {
  const { page, click, sourceDir, outputDir, dropFolderAndChooseOutput } = await openTool("removebg");
  await makePrint(join(sourceDir, "印花.png"), { width: 200, height: 100 });

  await dropFolderAndChooseOutput();
  await click("开始去背景（1）");
  await click("开始处理（1 张）");
  await page.getByTitle("印花.png → 印花_cutout.png（点开再调）").locator("img").waitFor();

  const cutout = join(outputDir, "印花_cutout.png");
  // Index 3 is alpha: the corner is fully transparent, while the centre of the 200×100 print stays
  // opaque red.
  expect([(await pixelAt(cutout, 5, 5))[3], await pixelAt(cutout, 100, 50)]).toEqual([0, [200, 0, 0, 255]]);
  expect(await layoutFaults(page)).toEqual([]);

  await click("印花_cutout.png");
  // A locator is looked up anew on each use, so it also finds the dialog when it is opened again
  // at the end.
  const tuner = page.getByRole("dialog");
  await tuner.getByRole("combobox", { name: "背景" }).selectOption("纯色");
  await tuner.getByTitle("背景填充色").fill("#000000");
  await tuner.getByLabel("格式").selectOption("JPG");
  await tuner.locator('img[src^="data:image/jpeg"]').waitFor();
  expect(await layoutFaults(page)).toEqual([]);
  await click("保存到输出目录");

  await page
    .getByTitle("印花.png → 印花_cutout.jpg（点开再调）")
    .locator('img[src^="data:image/jpeg"]')
    .waitFor();
  // JPEG has no alpha channel, so the pixel has three values, and the formerly transparent corner
  // shows the chosen black.
  expect(await pixelAt(join(outputDir, "印花_cutout.jpg"), 5, 5)).toEqual([0, 0, 0]);
  await click("印花_cutout.jpg");
  expect(await tuner.getByLabel("格式").inputValue()).toBe("jpg");
});
