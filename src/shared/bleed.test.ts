/*
 * Covers bleed from raw input to finished tiles: normalising, the delivery size, the limits, the
 * geometry of the bands and the ratio check. Most tile cases share one image and one bleed, whose
 * four sides all differ so that a mixed-up side shows.
 */
import { describe, expect, it } from "vitest";
import { bleedOutputSize, buildBleedTiles, normalizeBleed, ratioMatches, validateBleed } from "./bleed";
import type { BleedSpec } from "./types";

const finished = { width: 100, height: 80 };
const bleed: BleedSpec = { top: 10, right: 20, bottom: 30, left: 40, mode: "mirror" };

/** One line a tile: source, destination, flips. */
function tilesOf(spec: BleedSpec): string[] {
  // The numbers come out as x, y, width, height because that is the order in which the tiles'
  // rectangles are built.
  return buildBleedTiles(finished, spec).map(({ source, dest, flipX, flipY }) =>
    `${Object.values(source).join()} > ${Object.values(dest).join()} ${flipX ? "x" : ""}${flipY ? "y" : ""}`.trim(),
  );
}

describe("bleed", () => {
  it("makes whole sides and a known mode of anything", () => {
    // One kind of bad input for each side: negative, fractional, infinite and text. The extra key
    // must not survive either, since toEqual would report it.
    const sent = { top: -5, right: 12.5, bottom: Infinity, left: "3", mode: "x", more: 1 };
    expect(normalizeBleed(sent as never)).toEqual({ top: 0, right: 13, bottom: 0, left: 3, mode: "mirror" });
    expect(normalizeBleed(null)).toEqual({ top: 0, right: 0, bottom: 0, left: 0, mode: "mirror" });
  });

  it("adds each side to the finished size", () => {
    expect(bleedOutputSize(finished, bleed)).toEqual({ width: 160, height: 120 });
  });

  it("allows half the short side, and a delivery size of 30000", () => {
    const check = (width: number, height: number, left: number) => () =>
      validateBleed({ width, height }, normalizeBleed({ left }));

    // Half of 9 is rounded down, so 4 passes and 5 does not.
    expect(check(10, 9, 4)).not.toThrow();
    expect(check(10, 9, 5)).toThrow("出血宽度 5px 超过上限（成品短边的一半 = 4px）");
    expect(check(29999, 100, 1)).not.toThrow();
    expect(check(30000, 100, 1)).toThrow("交付尺寸 30001×100 超过 30000px 上限");
  });

  it("reflects the strip beside each edge", () => {
    // The right band, for example, reads from 100 - 20 = 80 and lands at 40 + 100 = 140, behind
    // the left band and the image.
    expect(tilesOf(bleed)).toEqual([
      "0,0,40,80 > 0,10,40,80 x",
      "80,0,20,80 > 140,10,20,80 x",
      "0,0,100,10 > 40,0,100,10 y",
      "0,50,100,30 > 40,90,100,30 y",
      "0,0,40,10 > 0,0,40,10 xy",
      "80,0,20,10 > 140,0,20,10 xy",
      "0,50,40,30 > 0,90,40,30 xy",
      "80,50,20,30 > 140,90,20,30 xy",
    ]);
  });

  it("stretches the outermost pixels, and has no tile for a side of 0 or a colour", () => {
    // Without top and left only the right band, the bottom band and their shared corner remain,
    // each read from a strip one pixel thick.
    expect(tilesOf({ ...bleed, top: 0, left: 0, mode: "extend" })).toEqual([
      "99,0,1,80 > 100,0,20,80",
      "0,79,100,1 > 0,80,100,30",
      "99,79,1,1 > 100,80,20,30",
    ]);
    expect(tilesOf({ ...bleed, mode: "color" })).toEqual([]);
  });

  // 1059 / 1486 is within 0.02 percent of 67 / 94, while 1059 / 1738 is about 14.5 percent off.
  it.each([
    [1486, { w: 67, h: 94 }, true],
    [1738, { w: 67, h: 94 }, false],
    [1486, { w: 0, h: 94 }, null],
    [1486, null, null],
  ])("compares 1059 × %i with %j", (height, ratio, matches) => {
    expect(ratioMatches({ width: 1059, height }, ratio)).toBe(matches);
  });
});
