/*
 * Tests the CLIP image tower and the input it makes from a picture. The tower tests write a
 * generated model to disk and open it through init; the others call preprocessImage directly and
 * compare its normalized planes, mostly turned back into colour levels. Together they check that
 * what a person would see, such as lettering on transparency, is still there in what the model
 * gets.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { DESIGNS, drawDesign, WHITE_BESIDE_MOTIF } from "@kit/designs";
import { makeImages } from "@kit/images";
import { imageTower } from "@kit/onnx";
import { tempDir } from "@kit/temp";
import { drawSvg, sharp } from "@main/lib/sharp";
import { makeWorkingCopy } from "@main/lib/working-copy";
import { describe, expect, it } from "vitest";
import { ClipOnnxProvider, type ClipVisionOptions } from "./image-tower";
import { preprocessImage } from "./preprocess";

async function openTower(model: Buffer, options?: ClipVisionOptions) {
  const path = join(tempDir(), "vision.onnx");
  await writeFile(path, model);
  const tower = new ClipOnnxProvider(path, options);
  // Registered before init, so the tower is disposed of even when loading it fails.
  afterTest(() => tower.dispose());
  await tower.init();
  return tower;
}

async function pictures(count: number) {
  return Promise.all((await makeImages(tempDir(), count)).map((path) => makeWorkingCopy(path)));
}

// The last row takes 400 of the model's values. A length of 1 there shows that the vector is cut
// first and normalized afterwards; the other way round it would come out shorter.
it.each([
  ["takes batches", imageTower(), 512],
  ["was exported for one image at a time", imageTower(1), 512],
  ["answers more values than are taken", imageTower(), 400],
])("gives each picture its own unit vector when the model %s", async (_, model, dim) => {
  const tower = await openTower(model, { dim });

  const vectors = await Promise.all((await pictures(2)).map((image) => tower.embedImage(image)));

  expect(vectors[0]).not.toEqual(vectors[1]);
  expect(vectors[1]).toHaveLength(dim);
  expect(Math.hypot(...vectors[1]!)).toBeCloseTo(1);
});

it("refuses work once it is released", async () => {
  const tower = await openTower(imageTower());
  await tower.dispose();

  expect(tower.ready).toBe(false);
  await expect(tower.embedImage((await pictures(1))[0]!)).rejects.toThrow("嵌入模型未初始化");
});

describe("the model's input", () => {
  // The input expected for a colour of 0 to 255. The means and deviations are written out again,
  // so a wrong constant in the tested code cannot hide. Red 255 gives (1 - 0.4815) / 0.2686, about
  // 1.93.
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
    [
      "white in place of transparency",
      () => plain({ ...orange, alpha: 0 }, 4).extend({ top: 8, right: 8, background: orange }),
      [255, 255, 255],
    ],
    ["grey as three channels", () => plain({ r: 90, g: 90, b: 90 }, 4).toColourspace("b-w"), [90, 90, 90]],
    ["16 bits as 8", () => plain({ r: 255, g: 0, b: 255 }, 4).toColourspace("rgb16"), [255, 0, 255]],
  ])("holds %s", async (_, image, colour) => {
    const planes = await preprocessImage(await makeWorkingCopy(await image().png().toBuffer()), 20);

    // Row 10, column 10 of a plane of 20 by 20, which is index 210. The three planes lie 400
    // values apart.
    const centre = 10 * 20 + 10;
    const values = [0, 1, 2].map((plane) => planes[plane * 400 + centre]);
    // One decimal allows a difference below 0.05, which is about three colour levels and leaves
    // room for rounding.
    expect(values).toEqual(scaled(colour).map((value) => expect.closeTo(value, 1)));
  });

  // Bars 10 wide at every 20, so 1000 of them fill a banner of 20,000.
  const stripes = (ink: string, count: number) =>
    Array.from(
      { length: count },
      (_, at) => `<rect x="${at * 20}" width="10" height="100%" fill="${ink}"/>`,
    ).join("");
  const drawn = async (width: number, height: number, shapes: string) =>
    makeWorkingCopy(
      await drawSvg(`<svg width="${width}" height="${height}">${shapes}</svg>`).png().toBuffer(),
    );
  // The highest red value minus the lowest, in colour levels. The mean cancels out in the
  // difference, so multiplying by the deviation and 255 is enough. A flat plane gives 0, and one
  // with both black and white gives 255.
  const spreadOfRed = (planes: Float32Array) => {
    const red = planes.subarray(0, planes.length / 3).toSorted();
    return (red.at(-1)! - red[0]!) * 0.26862954 * 255;
  };

  // More than 200 levels need both the ink and a clearly different ground; ink on a ground of its
  // own colour would give about 0.
  it.each([
    ["white lettering", '<circle cx="600" cy="600" r="300" fill="#fff"/>'],
    ["black art that reaches the edges", '<circle cx="600" cy="600" r="600"/>'],
    ["the same in a drawing program's black", '<circle cx="600" cy="600" r="600" fill="#231f20"/>'],
    ["a very small black mark", '<circle cx="600" cy="600" r="40"/>'],
  ])("shows the shape of %s on transparency", async (_, shape) => {
    expect(spreadOfRed(await preprocessImage(await drawn(1200, 1200, shape), 224))).toBeGreaterThan(200);
  });

  const inputOf = async (picture: Buffer) => preprocessImage(await makeWorkingCopy(picture), 224);
  /** The share of the values that are more than 20 of 255 levels apart. */
  const shareApart = (a: Float32Array, b: Float32Array) =>
    a.filter((value, at) => Math.abs(value - b[at]!) * 0.27 * 255 > 20).length / a.length;

  it.each(DESIGNS)("shows the slogan of $name", async (design) => {
    const dad = await inputOf(await drawDesign(design, { slogan: "BEST DAD EVER" }));
    const lady = await inputOf(await drawDesign(design, { slogan: "CAT LADY" }));

    expect(shareApart(dad, lady)).toBeGreaterThan(0.05);
  });

  it.each(DESIGNS.filter(({ ink }) => ink === "#000000"))(
    "is for $name what it is on white",
    async (design) => {
      const transparent = await drawDesign(design);
      const onWhite = await sharp(transparent).flatten({ background: "#fff" }).toBuffer();

      // A share of 0 still allows each value to differ by up to 20 levels, so this does not demand
      // identical input.
      expect(shareApart(await inputOf(transparent), await inputOf(onWhite))).toBe(0);
    },
  );

  it("shows white lettering in a design that takes a twentieth of its canvas", async () => {
    const [dad, lady] = await Promise.all(
      ["BEST DAD EVER", "CAT LADY"].map(async (slogan) => {
        // The empty canvas to the right and below makes the design a small part of the picture.
        // Its lettering stays legible only if the input is cropped to the content before it is
        // scaled down.
        const design = sharp(await drawDesign(WHITE_BESIDE_MOTIF, { slogan }));
        return inputOf(await design.extend({ right: 700, bottom: 700, background: "#0000" }).toBuffer());
      }),
    );

    expect(shareApart(dad!, lady!)).toBeGreaterThan(0.05);
  });

  // A bar is 10 of 20,000 wide, so a much smaller copy blends bars and gaps into one grey. The
  // contrast comes back only if the pixels are read from the source again.
  it("keeps the detail of a long banner, which its working copy has lost", async () => {
    expect(
      spreadOfRed(await preprocessImage(await drawn(20_000, 240, stripes("#fff", 1000)), 224)),
    ).toBeGreaterThan(200);
  });

  it("ignores the orientation tag", async () => {
    const [stored] = await pictures(1);
    // Tag 6 asks viewers to turn the picture by a quarter. Equal inputs show that nothing applied
    // it.
    const tagged = await sharp(stored!.source).withMetadata({ orientation: 6 }).toBuffer();

    expect(await preprocessImage(await makeWorkingCopy(tagged), 16)).toEqual(
      await preprocessImage(stored!, 16),
    );
  });
});
