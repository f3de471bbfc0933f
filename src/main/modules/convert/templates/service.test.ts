import { existsSync, readFileSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { makeImage } from "@kit/images";
import { request, testShell } from "@kit/shell";
import { occupyLane } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { listFiles, writeTree } from "@kit/tree";
import type { ConvertTemplateUploadParams } from "@shared/types";
import sharp from "sharp";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { registerConvertIpc } from "../ipc";

const PAIR = { storeId: 1, categoryId: 1 };
const SIZE = { width: 40, height: 20 };
let root: string;
let folder: string;

beforeEach(() => {
  openTestDb({
    categories: [{ id: 1 }, { id: 2 }],
    store_category_sizes: [{ store_id: 1, category_id: 1, ...SIZE }],
  });
  root = useLibraryRoot();
  folder = tempDir();
  registerConvertIpc();
});

const upload = (filename: string, params: Partial<ConvertTemplateUploadParams> = {}) =>
  request("convert:template-upload", { ...PAIR, stageDir: folder, filename, ...params });
const alignTarget = async (templateId: number) =>
  (await request("convert:align-target", { target: SIZE, templateId })).targetRect;

/** Red and opaque, but for a hole at columns 10 to 29 and rows 5 to 9, and a soft pixel to its right. */
async function drawTemplate(name: string, alphaAt = holeAlpha): Promise<void> {
  const pixels = Array.from({ length: 800 }, (_, at) => [255, 0, 0, alphaAt(at % 40, Math.floor(at / 40))]);
  const raw = { ...SIZE, channels: 4 } as const;
  await sharp(Uint8Array.from(pixels.flat()), { raw }).png().toFile(join(folder, name));
}

function holeAlpha(x: number, y: number): number {
  if (x === 30 && y === 5) return 128;
  return x >= 10 && x < 30 && y >= 5 && y < 10 ? 0 : 255;
}

/** The pixels outside the shape, inside it, and on its soft edge. */
async function samplesOf(path: string): Promise<number[][]> {
  const pixels = await sharp(path).raw().toBuffer();
  return [0, 5 * 40 + 10, 5 * 40 + 30].map((at) => [...pixels.subarray(at * 4, at * 4 + 4)]);
}

it("derives mask and overlay from a picked template's alpha, and deletes all of it again", async () => {
  await drawTemplate("气垫梳.PNG");
  testShell().answerDialog(join(folder, "气垫梳.PNG"));
  const picked = await request("convert:template-pick");

  const template = await request("convert:template-upload", { ...PAIR, sourcePath: picked?.path, name: " " });

  expect(template).toMatchObject({ ...PAIR, ...SIZE, name: "气垫梳" });
  expect(dirname(dirname(template.filePath))).toBe(join(root, ".clip-templates", "1", "1"));
  expect(listFiles(dirname(template.filePath))).toEqual(["mask.png", "overlay.png", "source.png"]);
  expect(readFileSync(template.filePath)).toEqual(readFileSync(join(folder, "气垫梳.PNG")));
  expect(await samplesOf(template.maskPath)).toEqual([0, 255, 127].map((alpha) => [255, 255, 255, alpha]));
  expect(await samplesOf(template.overlayPath)).toEqual([115, 0, 58].map((alpha) => [0, 0, 0, alpha]));
  expect(await alignTarget(template.id)).toEqual({ x: 10, y: 5, width: 21, height: 5 });

  const newer = await upload("..\\../气垫梳.PNG");
  expect(await request("convert:template-list", PAIR)).toEqual([newer, template]);

  await request("convert:template-delete", { id: template.id });
  expect(await request("convert:template-list", PAIR)).toEqual([newer]);
  expect(existsSync(dirname(template.filePath))).toBe(false);
  expect(await alignTarget(template.id)).toEqual({ x: 0, y: 0, ...SIZE });
});

it("uses and deletes the templates of a library that was moved from Windows", async () => {
  await drawTemplate("hole.png");
  const { id, maskPath } = await upload("hole.png");
  openTestDb().connection.exec(`
    UPDATE clip_templates SET
      file_path = 'D:' || replace(file_path, '/', '\\'),
      mask_path = 'D:' || replace(mask_path, '/', '\\')`);

  expect(await request("convert:template-list", PAIR)).toMatchObject([{ id, maskPath }]);
  expect(await alignTarget(id)).toMatchObject({ x: 10, y: 5 });
  await request("convert:template-delete", { id });
  expect(listFiles(root)).toEqual([]);
});

it("stretches an SVG to the preset, and does not let it draw the files beside it", async () => {
  await makeImage(join(folder, "secret.png"));
  writeTree(folder, {
    "t.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="10" height="20">
      <rect width="10" height="20" fill="none"/><rect width="10" height="8"/>
      <image href="secret.png" y="8" width="10" height="6" preserveAspectRatio="none"/></svg>`,
  });

  const box = await alignTarget((await upload("t.svg")).id);

  expect(box).toMatchObject({ x: 0, width: 40 });
  // The stretching softens the edge at row 8; the neighbour would reach down to row 14.
  expect(box.y).toBeGreaterThan(4);
  expect(box.y).toBeLessThan(9);
});

it.each([
  ["hole.png", { categoryId: 2 }, "当前店铺×品类尚未配置预设尺寸"],
  ["photo.jpg", {}, "不支持的模板格式 .jpg（仅支持 png / svg，需含透明区域）"],
  ["gone.png", {}, "模板文件不存在：gone.png"],
  ["link.png", {}, "模板文件不在上传目录内"],
  ["broken.svg", {}, "无法绘制这个 SVG"],
  ["square.png", {}, "期望 40×20，实际 40×40"],
  ["no-alpha.png", {}, "模板不含透明区域"],
  ["empty.png", {}, "模板整幅透明"],
])("refuses %s %j and leaves nothing behind", async (filename, params, message) => {
  await drawTemplate("hole.png");
  await drawTemplate("empty.png", () => 0);
  symlinkSync(await makeImage(join(tempDir(), "secret.png"), SIZE), join(folder, "link.png"));
  writeTree(folder, { "broken.svg": "<svg" });
  await makeImage(join(folder, "no-alpha.png"), SIZE);
  await makeImage(join(folder, "square.png"), { width: 40, alpha: true });

  await expect(upload(filename, params)).rejects.toThrow(message);
  expect(listFiles(root)).toEqual([]);
});

it("ends the drawing of an SVG that would take for ever, and frees the lane", async () => {
  const noise = `<feTurbulence baseFrequency=".5" numOctaves="9"/><feMorphology radius="2000"/>`.repeat(200);
  writeTree(folder, {
    "slow.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20">
      <filter id="f">${noise}</filter>${'<rect width="40" height="20" filter="url(#f)"/>'.repeat(9000)}</svg>`,
  });
  await drawTemplate("hole.png");
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());

  const uploading = upload("slow.svg");
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
  vi.runAllTimers();

  await expect(uploading).rejects.toThrow("SVG 过于复杂");
  await upload("hole.png");
});

it("takes no upload while a task executes", async () => {
  await drawTemplate("hole.png");
  await occupyLane();
  await expect(upload("hole.png")).rejects.toMatchObject({ code: "E_TASK_RUNNING" });
});

it.each(["A/T/source.png", ".clip-templates/source.png", ".clip-templates/../A/T/source.png"])(
  "removes no folder for a row that points to %s",
  async (path) => {
    writeTree(root, { "A/T/design.png": "", ".clip-templates/1/1/x/mask.png": "" });
    openTestDb({ clip_templates: [{ id: 7, store_id: 1, category_id: 1, file_path: `${root}/${path}` }] });

    await expect(request("convert:template-delete", { id: 7 })).rejects.toThrow("已拒绝删除");
    expect(listFiles(root)).toHaveLength(2);
    expect(await request("convert:template-list", PAIR)).toHaveLength(1);
  },
);
