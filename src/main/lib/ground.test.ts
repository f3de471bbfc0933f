/*
 * Draws designs and checks which grey is chosen to lie under them. Encoded pictures and raw pixels
 * both go through `chooseGround`, which scales them to one sample size before it measures the
 * contour; the last test follows the chosen grey into the flattened pixels.
 */
import {
  BLACK_AND_WHITE,
  BLACK_BESIDE_MOTIF,
  BLACK_LETTERING,
  drawDesign,
  WHITE_BESIDE_MOTIF,
  WHITE_LETTERING,
} from "@kit/designs";
import { describe, expect, it } from "vitest";
import { chooseGround, onGround } from "./ground";
import { toRaster } from "./raster";
import { drawSvg, sharp } from "./sharp";

const grey = (level: number) => ({ r: level, g: level, b: level });

describe("chooseGround", () => {
  // A grey hides ink that differs from it by less than 20 in every channel. The ring "#ddd" is
  // 221: 3 away from 224 but 29 from 192, hence 192. Cream has 220 as its lowest channel, which is
  // 35 away from white and would do, but all its ink is pale (200 or more), so it goes on black.
  // Yellow has a channel at 0 and stays on white.
  it.each([
    { ...BLACK_LETTERING, level: 255 },
    { ...BLACK_BESIDE_MOTIF, level: 255 },
    { ...WHITE_LETTERING, level: 0 },
    { ...WHITE_BESIDE_MOTIF, level: 224 },
    { ...BLACK_AND_WHITE, level: 224 },
    { ...BLACK_LETTERING, name: "yellow lettering", ink: "#ffd400", level: 255 },
    { ...BLACK_LETTERING, name: "cream lettering", ink: "#fff4dc", level: 0 },
    { ...WHITE_BESIDE_MOTIF, name: "white and gold", motif: { ring: "gold", heart: "pink" }, level: 0 },
    { ...BLACK_AND_WHITE, name: "white, grey and black", motif: { ring: "#ddd", heart: "#000" }, level: 192 },
  ])("puts $name on $level, at any size, as a file and as pixels", async ({ level, ...design }) => {
    const small = await drawDesign(design, { width: 150 });
    const large = await toRaster(sharp(await drawDesign({ ...design, fillsCanvas: true }, { width: 1500 })));

    expect([await chooseGround(small), await chooseGround(large)]).toEqual([grey(level), grey(level)]);
  });

  // The sample has 0.64 of this width, so the outline is about 1.3 pixels wide and the fringe 1.9,
  // both less than the 4 that are searched for ink. The speck's contour of some 12 pixels is below
  // the 4% that may be lost. The empty picture has no ink at all, and 0 < 0 keeps it from counting
  // as all pale.
  it.each([
    [
      "white inside an outline",
      `<circle cx="200" cy="200" r="150" fill="#fff" stroke="#000" stroke-width="2"/>`,
    ],
    ["a speck of white", `<circle cx="200" cy="200" r="150"/><circle cx="20" cy="20" r="3" fill="#fff"/>`],
    ["a white fringe", `<circle cx="200" cy="200" r="150" stroke="#fff" stroke-width="3"/>`],
    ["an opaque white picture", `<rect width="400" height="400" fill="#fff"/>`],
    ["an empty picture", ""],
  ])("keeps white under %s", async (_, parts) => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400">${parts}</svg>`;

    expect(await chooseGround(await drawSvg(svg).png().toBuffer())).toEqual(grey(255));
  });

  // The contour is measured in steps of four values per pixel, so grey and 16-bit pictures must
  // become sRGB first.
  it.each(["b-w", "grey16", "rgb16"])("reads a PNG that is stored as %s", async (colourspace) => {
    const stored = sharp(await drawDesign(BLACK_AND_WHITE)).toColourspace(colourspace);

    expect(await chooseGround(await stored.png().toBuffer())).toEqual(grey(224));
  });
});

it("onGround puts the ground in place of the transparency", async () => {
  const { data, channels } = await onGround(await toRaster(sharp(await drawDesign(BLACK_AND_WHITE))));

  expect({ channels, corner: [...data.subarray(0, 3)] }).toEqual({ channels: 3, corner: [224, 224, 224] });
});
