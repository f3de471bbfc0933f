/*
 * Exports boards end to end, from staged pictures to finished files, and judges the run by the
 * files on disk and by the result or error it gives. The setup opens a database and makes new
 * source and output folders for each test. A test calls openBoards first, which stages generated
 * pictures, starts a session and stores the edits in it; runExport then builds its parameters from
 * that shared session. Some tests spoil or replace a staged source in between, so that the trouble
 * is met during the export and not at the start of the session.
 */
import { readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { makeDesign, WHITE_LETTERING } from "@kit/designs";
import { makeImage } from "@kit/images";
import { request, testShell } from "@kit/shell";
import { runTask, taskEnd } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { installToolModels } from "@kit/tool-models";
import { listFiles, writeTree } from "@kit/tree";
import { settingsService } from "@main/services/settings";
import { pickStageDir, stageFilesFromPaths } from "@main/services/staging";
import { superResService } from "@main/services/superres";
import { TaskCancelledError } from "@main/services/task";
import { ZERO_BLEED } from "@shared/constants";
import type { BoardItem, ConvertExportParams, ConvertSession } from "@shared/types";
import sharp from "sharp";
import { beforeEach, expect, it, onTestFinished } from "vitest";
import { ConvertExportTask, clipTemplateService, convertService, registerConvertIpc } from "../index";

const PAIR = { storeId: 1, categoryId: 1 };
/**
 * The task takes a bleed given in its parameters before that of the session, whose 5 at the top
 * would make a file 40×45 instead of 40×40.
 */
const NO_BLEED = { bleed: ZERO_BLEED };
let sourceDir: string;
let outputDir: string;
let session: ConvertSession;
/**
 * Starts afresh with each runExport, so it holds the reports of the latest run alone.
 */
let progress: string[];

beforeEach(() => {
  // The slash in the store's name would split a path if it got into a file name as it is.
  openTestDb({
    stores: [{ id: 1, name: "甲/店" }],
    categories: [{ id: 1, name: "地垫" }],
    store_category_sizes: [{ store_id: 1, category_id: 1, width: 40, height: 40, bleed_top: 5 }],
  });
  useLibraryRoot();
  sourceDir = tempDir();
  outputDir = tempDir();
});

/** As the page does it: over staged copies, with each board's edits handed back. */
async function openBoards(edits: Record<string, Partial<BoardItem>>): Promise<void> {
  const sources = Object.keys(edits).map((name, seed) => makeImage(join(sourceDir, name), { seed }));
  const folder = pickStageDir();
  // Has to be done before the session starts, as that reads the folder.
  await stageFilesFromPaths(folder, await Promise.all(sources));
  session = await convertService.startSession({ folder, ...PAIR });
  convertService.update(
    session.id,
    session.items.map((item) => ({ ...item, ...edits[item.name] })),
  );
}

/**
 * Selects the session's boards in full unless told otherwise. It reads the session when called, so
 * openBoards must have finished.
 */
function paramsOf(params: Partial<ConvertExportParams> = {}): ConvertExportParams {
  const itemIds = session.items.map(({ id }) => id);
  return { sessionId: session.id, itemIds, outputDir, format: "png", ...params };
}

/**
 * The run is cancelled as soon as it reports the message cancelAt.
 */
function runExport(params: Partial<ConvertExportParams> = {}, cancelAt?: string) {
  progress = [];
  return runTask(new ConvertExportTask(paramsOf(params)), {
    onProgress({ done, total, message }, cancel) {
      if (total > 0) progress.push(`${done}/${total} ${message}`);
      // A board is reported after its file is written, so cancelling here keeps that file and
      // stops the run at the check before the next board.
      if (message === cancelAt) cancel();
    },
  });
}

async function describeFile(name: string): Promise<string> {
  // Read from the content, so a PNG under the name of a JPG would show.
  const { format, width, height } = await sharp(join(outputDir, name)).metadata();
  return `${format} ${width}×${height}`;
}

it("writes the selected boards with the session's bleed, and goes on after one that fails", async () => {
  // "$&" stands for the matched text in a replacement string, so a careless fill of the template
  // would garble the first name. The NaN spoils the third board.
  await openBoards({ "1$&.photo.PNG": {}, "2.png": {}, "3.png": { scaleX: NaN }, "4.png": {}, "5.jpg": {} });
  // The session has loaded this copy already, so the damage comes to light when the board is
  // rendered.
  writeFileSync(session.items[1]!.srcPath, "no picture");
  // Out of order, with the first board twice and 4.png left out. The run takes 1, 2, 3 and 5 in
  // the session's order, once each.
  const itemIds = [4, 2, 1, 0, 0].map((index) => session.items[index]!.id);
  const filenameTemplate = "{name}_{store}_{category}_{n}";
  registerConvertIpc();

  const { taskId } = await request("convert:export", paramsOf({ itemIds, format: "jpg", filenameTemplate }));

  // The two failed boards use up 002 and 003, so the last file is 004. The slash has become an
  // underscore.
  const names = ["1$&.photo_甲_店_地垫_001.jpg", "5_甲_店_地垫_004.jpg"];
  expect((await taskEnd(taskId)).result).toEqual({
    exported: 2,
    outputDir,
    paths: names.map((name) => join(outputDir, name)),
    deliver: { width: 40, height: 45 },
    failed: [
      { file: "2.png", error: expect.stringContaining("文件已损坏") },
      { file: "3.png", error: "画板的缩放或位置无效，请重置该画板后重试" },
    ],
  });
  expect(listFiles(outputDir)).toEqual(names);
  expect(await describeFile(names[0]!)).toBe("jpeg 40×45");
});

it("overwrites no original in its own folder, be its board unselected or cut out, nor a file of the run", async () => {
  const cutout = await makeImage(join(tempDir(), "cutout.png"));
  await openBoards({ "a.jpg": {}, "a.png": {}, "a.webp": {}, "b.png": { srcPath: cutout } });
  const readOriginals = () => ["a.png", "b.png"].map((name) => readFileSync(join(sourceDir, name)));
  const originals = readOriginals();
  // The original a.png lies in the output folder without being part of the run.
  const itemIds = session.items.filter(({ name }) => name !== "a.png").map(({ id }) => id);

  const { paths } = await runExport({ itemIds, outputDir: sourceDir });

  // a.jpg wants a.png, which is an original, and gets a_2.png; a.webp finds that taken by the run
  // and gets a_3.png. The board b.png now reads the cutout, yet its first source is still kept.
  expect(paths.map((path) => basename(path))).toEqual(["a_2.png", "a_3.png", "b_2.png"]);
  expect(readOriginals()).toEqual(originals);
});

it("names the files after their sources when the template was emptied", async () => {
  await openBoards({ "猫.png": {}, "狗.png": {} });
  await runExport({ filenameTemplate: " " });
  expect(listFiles(outputDir).sort()).toEqual(["狗.png", "猫.png"]);
});

// The cases follow the order of the checks in the task. The last needs no parameter: the session's
// own bleed of 5 meets the circle of b.png. These errors reject the run before a file is written,
// where the failure of a single board would be listed in the result.
it.each<[Partial<ConvertExportParams>, string]>([
  [{ sessionId: "gone" }, "E_SESSION_NOT_FOUND"],
  [{ outputDir: "" }, "E_FS_LOCKED"],
  [{ itemIds: ["other"] }, "E_NO_SELECTED"],
  [{ bleed: { ...ZERO_BLEED, left: 21 } }, "E_BLEED_TOO_LARGE"],
  [{}, "E_BLEED_SHAPE_UNSUPPORTED"],
])("refuses the whole batch with %j", async (params, code) => {
  await openBoards({ "a.png": {}, "b.png": { clipShape: { kind: "circle" } } });
  await expect(runExport(params)).rejects.toMatchObject({ code });
  expect(listFiles(outputDir)).toEqual([]);
});

it("cuts a board with its template, and fails those whose shape cannot be had", async () => {
  // The path covers the top 10 rows and the right 10 columns. That part is cut away, which leaves
  // 30×30 at the lower left.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><path d="M0 0H40V40H30V10H0"/></svg>`;
  const sourcePath = join(writeTree(tempDir(), { "梳子.svg": svg }), "梳子.svg");
  const comb = await clipTemplateService.upload({ ...PAIR, sourcePath });
  const lost = await clipTemplateService.upload({ ...PAIR, sourcePath });
  rmSync(lost.maskPath);
  // Adds a row beside the two uploads. Its height of 50 does not fit the canvas of 40, and no row
  // has the id 9.
  openTestDb({ clip_templates: [{ id: 8, store_id: 1, category_id: 1, width: 40, height: 50 }] });
  const cutBy = (templateId: number) => ({ clipShape: { kind: "custom", templateId } as const });
  await openBoards({
    // The shape stays where it is, whatever happens to the image beneath.
    "1.png": { ...cutBy(comb.id), rotation: 90, flipX: true, offsetX: 99, bgColor: '#f00"/><image' },
    "2.png": cutBy(lost.id),
    "3.png": cutBy(8),
    "4.png": cutBy(9),
    "5.png": { clipShape: { kind: "star" } as never },
  });

  // With the session's bleed the shapes would have the whole batch refused.
  const { deliver, failed } = await runExport(NO_BLEED);

  const pixels = await sharp(join(outputDir, "1.png")).raw().toBuffer();
  // Pixel 405 is column 5 of row 10 and stays opaque white; 435 is column 35 and is cut. The
  // offset has moved the picture off the canvas, and the unreadable colour counts as white.
  const expected = Array.from({ length: 1600 }, (_, at) =>
    Array(4).fill(at % 40 < 30 && at >= 400 ? 255 : 0),
  );
  expect([...pixels]).toEqual(expected.flat());
  expect(deliver).toBeNull();
  expect(failed.map(({ error }) => error)).toEqual([
    "异形裁切模板文件缺失：梳子",
    expect.stringContaining("异形裁切模板尺寸 40×50 与画布 40×40 不一致"),
    expect.stringContaining("不存在或已被删除"),
    expect.stringContaining("无法识别"),
  ]);
});

it.each([
  ["png", "png"],
  ["jpg", "jpeg"],
] as const)("enlarges and compresses a %s in its own format, over one total", async (format, content) => {
  await installToolModels(testShell().info.userDataDir);
  await superResService.reload();
  onTestFinished(() => superResService.dispose());
  // A scale of 0 makes the first board fail, so the later passes have one file for two boards.
  await openBoards({ "a.png": { scaleX: 0 }, "b.png": { rotation: 20 } });
  const enlarging = {
    ...NO_BLEED,
    format,
    jpgQuality: 100,
    superRes: { scale: 2, mode: "upscale" },
  } as const;
  const sizeOfFile = () => statSync(join(outputDir, `b.${format}`)).size;

  // No picture fits into 10 bytes, so compression fails and the enlarged file stays as it was.
  const unreachable = await runExport({ ...enlarging, compress: { thresholdBytes: 10 } });
  expect(unreachable).toMatchObject({ superResSucceeded: 1, superResFailed: 0, compressFailed: 1 });
  // Two boards in three passes make 6 steps. Each pass moves the count on by two boards even if it
  // has one file, hence the jumps from 3 to 5, and no 6.
  expect(progress).toEqual([
    "0/6 导出中…",
    "1/6 导出 a.png",
    "2/6 导出 b.png",
    "3/6 放大 b.png",
    "5/6 压缩 b.png",
  ]);

  // One byte less than the uncompressed file left by the first run, so the second has to compress.
  const thresholdBytes = sizeOfFile() - 1;
  expect(await runExport({ ...enlarging, compress: { thresholdBytes } })).toMatchObject({
    compressSucceeded: 1,
  });
  expect(sizeOfFile()).toBeLessThanOrEqual(thresholdBytes);
  // The scale of 2 does not change the size of the file, which remains that of the canvas.
  expect(await describeFile(`b.${format}`)).toBe(`${content} 40×40`);
});

it("counts no white sheet as exported", async () => {
  // Without a colour a JPG gets a white ground, on which white lettering is lost; on black it
  // shows.
  await openBoards({ "a.png": {}, "b.png": { bgColor: "#000000" } });
  for (const { srcPath } of session.items) await makeDesign(srcPath, WHITE_LETTERING);

  const { exported, failed } = await runExport({ ...NO_BLEED, format: "jpg" });

  expect(exported).toBe(1);
  expect(failed).toEqual([{ file: "a.png", error: expect.stringContaining("白底上看不见") }]);
  expect(listFiles(outputDir)).toEqual(["b.jpg"]);
});

it("keeps a file that is larger than the enlarging model takes, and says why", async () => {
  const volcengine = { apiKey: "key", apiSecret: "secret", apiEndpoint: "http://127.0.0.1:9", modelName: "" };
  settingsService.update({ superresProvider: "volcengine", superresCloudConfigs: { volcengine } });
  await superResService.reload();
  onTestFinished(() => superResService.dispose());
  await openBoards({ "a.png": {} });
  // Changes the session the service itself holds, so the task renders at this width.
  session.target = { width: 1100, height: 40 };

  const result = await runExport({ ...NO_BLEED, superRes: { scale: 2, mode: "upscale" } });

  // The file failed in the enlarging pass alone, so the run still succeeds and the reason carries
  // the name of the board.
  expect(result).toMatchObject({
    superResFailed: 1,
    passError: expect.stringMatching(/^a\.png：.*输入上限.*请取消「高清放大」后再导出$/),
  });
  expect(await describeFile("a.png")).toBe("png 1100×40");
});

it("keeps what it has written when it is cancelled, or finds no model to enlarge with", async () => {
  await openBoards({ "a.png": {}, "b.png": {} });

  await expect(runExport({}, "导出 a.png")).rejects.toThrow(TaskCancelledError);
  expect(listFiles(outputDir)).toEqual(["a.png"]);

  await superResService.reload();
  // The model is looked for after the boards are rendered, so b.png is written although the run is
  // rejected.
  await expect(runExport({ superRes: { scale: 2, mode: "upscale" } })).rejects.toThrow("放大模型不可用：");
  expect(listFiles(outputDir)).toEqual(["a.png", "b.png"]);
});
