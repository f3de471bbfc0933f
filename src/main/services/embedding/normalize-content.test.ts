/*
 * Feeds drawn pictures with known pixels through `normalizeImageContent` and checks the size,
 * format and colours of what comes out. `draw` builds a picture from rectangles, and `normalize`
 * makes the working copy, runs the code and returns the metadata together with a pixel reader. The
 * cases cover the geometry of the cut-out, the stored formats, the exact limits at which a cut-out
 * is made, and the ground put under transparent designs.
 */
import { DESIGNS, drawDesign } from "@kit/designs";
import { drawSvg, sharp } from "@main/lib/sharp";
import { makeWorkingCopy } from "@main/lib/working-copy";
import { expect, it } from "vitest";
import { normalizeImageContent } from "./normalize-content";

type Rect = [x: number, y: number, width: number, height: number, fill: string];

const RED = "rgb(200,30,30)";
const grey = (level: number) => `rgb(${level},${level},${level})`;

/** As large as the sample unless told otherwise, so that no resampling blurs the limits under test. */
function draw(background: string, rects: Rect[], [width, height] = [128, 128]) {
  // The background is just the first rectangle, so "none" leaves the canvas transparent.
  const shapes = [[0, 0, width, height, background], ...rects].map(
    ([x, y, w, h, fill]) => `<rect x="${x}" y="${y}" width="${w}" height="${h}" fill="${fill}"/>`,
  );
  return drawSvg(`<svg width="${width}" height="${height}">${shapes.join("")}</svg>`).png();
}

async function normalize(image: ReturnType<typeof draw>) {
  const normalized = await normalizeImageContent(await makeWorkingCopy(await image.toBuffer()));
  const { data, info } = await sharp(normalized).raw().toBuffer({ resolveWithObject: true });
  // Counts three bytes to a pixel, so the positions hold only for output without alpha.
  const at = (x: number, y: number) => [...data.subarray((y * info.width + x) * 3).subarray(0, 3)];
  return { at, ...(await sharp(normalized).metadata()) };
}

it("centres the content with its margin on a white square", async () => {
  const { at, ...image } = await normalize(draw("rgb(180,220,240)", [[20, 12, 81, 96, RED]]));

  expect(image).toMatchObject({ format: "png", width: 100, height: 100, channels: 3 });
  const [white, margin, red] = [
    [255, 255, 255],
    [180, 220, 240],
    [200, 30, 30],
  ];
  // With 2 pixels of margin the box is 85 by 100, and the 15 missing columns are split into 8 on
  // the left and 7 on the right. Margin thus begins at x = 8, red runs from 10 to 90, and white
  // resumes at 93.
  expect([7, 8, 10, 90, 92, 93].map((x) => at(x, 50))).toEqual([white, margin, red, red, margin, white]);
});

const design: Rect[] = [[120, 40, 160, 120, RED]];

it.each([
  ["transparent", () => draw("none", design, [400, 200])],
  ["greyscale", () => draw("#eee", design, [400, 200]).removeAlpha().toColourspace("b-w")],
  ["transparent greyscale", () => draw("none", design, [400, 200]).toColourspace("b-w")],
  ["16-bit", () => draw("none", design, [400, 200]).toColourspace("rgb16")],
  ["CMYK", () => draw("#fff", design, [400, 200]).removeAlpha().toColourspace("cmyk").jpeg()],
  ["rotation-tagged", () => draw("#fff", design, [400, 200]).withMetadata({ orientation: 6 })],
])("cuts a %s design out as it is stored", async (_, image) => {
  const { at, width, height, channels, depth, orientation } = await normalize(image());

  expect([height, channels, depth, orientation]).toEqual([width, 3, "uchar", undefined]);
  // The lower limit is 160 plus the margin on both sides. One sample pixel covers 3.125 source
  // pixels, and rounding outwards adds a few more.
  expect(width).toBeGreaterThanOrEqual(164);
  expect(width).toBeLessThan(180);
  // The design is wider than high, so there is padding above it and ink close to the left edge. A
  // picture turned by its orientation tag would have these the other way round.
  expect(at(80, 8)).toEqual([255, 255, 255]);
  expect(at(12, 80)[1]).toBeLessThan(130);
});

// The share is measured with the margin: a mark of 18 makes a box of 22 by 22, or 2.95 % of 128 by
// 128, and one of 19 makes 23 by 23, or 3.2 %.
it.each<[string, Rect[], boolean]>([
  ["a plain background", [], false],
  ["a mark below 3 % of the area", [[60, 60, 18, 18, RED]], false],
  ["a mark above 3 % of the area", [[60, 60, 19, 19, RED]], true],
  [
    "content that reaches all borders",
    [
      [0, 60, 128, 8, RED],
      [60, 0, 8, 128, RED],
    ],
    false,
  ],
  ["content 30 away from the background", [[30, 30, 60, 60, grey(130)]], false],
  ["content 31 away from the background", [[30, 30, 60, 60, grey(131)]], true],
  [
    "corners 14 apart",
    [
      [30, 30, 60, 60, RED],
      [120, 120, 8, 8, grey(114)],
    ],
    true,
  ],
  [
    "corners 15 apart",
    [
      [30, 30, 60, 60, RED],
      [120, 120, 8, 8, grey(115)],
    ],
    false,
  ],
])("decides on %s", async (_, rects, isCutOut) => {
  const bytes = await draw(grey(100), rects).toBuffer();
  // An opaque picture without a cut-out comes back as the very buffer that went in, so comparing
  // identity is enough.
  expect((await normalizeImageContent(await makeWorkingCopy(bytes))) !== bytes).toBe(isCutOut);
});

it("handles a strip that is lower than a corner patch", async () => {
  const { width, height } = await normalize(draw("#fff", [[40, 0, 40, 4, RED]], [128, 4]));
  // The margin widens 40 to 44, but finds no room above or below the 4 rows, so the square is
  // padded to 44.
  expect([width, height]).toEqual([44, 44]);
});

it.each<[string, Rect, number, number]>([
  ["white lettering on black", [20, 20, 60, 60, "#fff"], 255, 0],
  ["a small black mark on white", [40, 40, 9, 9, "#000"], 0, 255],
])("puts %s, whatever a service makes of transparency", async (_, rect, ink, ground) => {
  // The lettering is cut out, while the 9-pixel mark is too small for that and is flattened at
  // full size. The point (44, 44) lies on ink in both.
  const { at, channels } = await normalize(draw("none", [rect]));
  expect([channels, at(44, 44)[0], at(0, 0)[0]]).toEqual([3, ink, ground]);
});

it.each(DESIGNS)("sends $name opaque, on a ground that is none of its inks", async (design) => {
  const sent = sharp(await normalizeImageContent(await makeWorkingCopy(await drawDesign(design))));
  const { data, info } = await sent.raw().toBuffer({ resolveWithObject: true });

  const ink = design.ink === "#000000" ? 0 : 255;
  const inkShare = data.filter((value) => value === ink).length / data.length;
  expect(info.channels).toBe(3);
  // The lower limit fails if the ink is lost, the upper one if the ground has taken the ink's
  // colour.
  expect(inkShare).toBeGreaterThan(0.04);
  expect(inkShare).toBeLessThan(0.5);
});

it("keeps fine white lettering beside a motif inside the cut-out", async () => {
  const strokes = [70, 80, 90, 100].map((x): Rect => [x, 40, 1, 40, "#fff"]);
  const { width, at } = await normalize(draw("none", [[21, 40, 40, 40, RED], ...strokes]));

  // The box runs from 19 to 103, which makes 84. Column 81 is therefore column 100 of the drawing,
  // the last of the strokes.
  expect([width, at(81, 42)[0], at(0, 0)[0]]).toEqual([84, 255, 224]);
});
