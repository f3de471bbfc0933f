import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { makeImages } from "@kit/images";
import { imageTower } from "@kit/onnx";
import { tempDir } from "@kit/temp";
import { sharp } from "@main/lib/sharp";
import { describe, expect, it } from "vitest";
import { ClipOnnxProvider, type ClipVisionOptions } from "./image-tower";
import { preprocessImage } from "./preprocess";

async function openTower(model: Buffer, options?: ClipVisionOptions) {
  const path = join(tempDir(), "vision.onnx");
  await writeFile(path, model);
  const tower = new ClipOnnxProvider(path, options);
  afterTest(() => tower.dispose());
  await tower.init();
  return tower;
}

async function pictures(count: number) {
  return Promise.all((await makeImages(tempDir(), count)).map((path) => readFile(path)));
}

it.each([
  ["takes batches", imageTower(), 512],
  ["was exported for one image at a time", imageTower(1), 512],
  ["answers more values than are taken", imageTower(), 400],
])("gives a batch the unit vectors of its single images when the model %s", async (_, model, dim) => {
  const tower = await openTower(model, { dim });
  const images = await pictures(3);

  const vectors = await tower.embedImages(images);

  expect(vectors).toEqual(await Promise.all(images.map((image) => tower.embedImage(image))));
  expect(vectors[0]).not.toEqual(vectors[1]);
  expect(vectors[2]).toHaveLength(dim);
  expect(Math.hypot(...vectors[2]!)).toBeCloseTo(1);
});

it("fails a batch that holds something that is no image, and goes on working", async () => {
  const tower = await openTower(imageTower());
  const images = await pictures(2);

  await expect(tower.embedImages([...images, Buffer.from("text")])).rejects.toThrow("不是支持的图片格式");
  expect(await tower.embedImages(images)).toHaveLength(2);
});

it("refuses work once it is released", async () => {
  const tower = await openTower(imageTower());
  await tower.dispose();

  expect(tower.ready).toBe(false);
  await expect(tower.embedImages([])).rejects.toThrow("嵌入模型未初始化");
});

describe("the model's input", () => {
  const scaled = ([red, green, blue]: number[]) => [
    (red! / 255 - 0.48145466) / 0.26862954,
    (green! / 255 - 0.4578275) / 0.26130258,
    (blue! / 255 - 0.40821073) / 0.27577711,
  ];
  const plain = (background: object, channels: 3 | 4 = 3) =>
    sharp({ create: { width: 40, height: 40, channels, background } });
  const orange = { r: 250, g: 120, b: 10 };

  it.each([
    [
      "the centred square of a wide image",
      () => plain(orange).extend({ left: 200, right: 200 }),
      [250, 120, 10],
    ],
    ["the colour under transparency", () => plain({ ...orange, alpha: 0 }, 4), [250, 120, 10]],
    ["grey as three channels", () => plain({ r: 90, g: 90, b: 90 }, 4).toColourspace("b-w"), [90, 90, 90]],
    ["16 bits as 8", () => plain({ r: 255, g: 0, b: 255 }, 4).toColourspace("rgb16"), [255, 0, 255]],
  ])("holds %s", async (_, image, colour) => {
    const planes = await preprocessImage(await image().png().toBuffer(), 20);

    const centre = 10 * 20 + 10;
    const values = [0, 1, 2].map((plane) => planes[plane * 400 + centre]);
    expect(values).toEqual(scaled(colour).map((value) => expect.closeTo(value, 1)));
  });

  it("ignores the orientation tag", async () => {
    const [stored] = await pictures(1);
    const tagged = await sharp(stored!).withMetadata({ orientation: 6 }).toBuffer();

    expect(await preprocessImage(tagged, 16)).toEqual(await preprocessImage(stored!, 16));
  });
});
