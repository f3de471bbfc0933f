/*
 * Paints simple shapes into masks of 200 × 200 pixels and checks the box that is measured from
 * them. One table pins centre, size and angle, the next the masks that give no region, and the
 * last test the step from mask pixels to picture pixels with its limit on area. Sizes run between
 * the centres of the outermost pixels, so a block 81 pixels wide measures 80.
 */
import type { PixelSize } from "@shared/types";
import { expect, it } from "vitest";
import { findPrint, maskToRegion } from "./region";

type Shape = (x: number, y: number) => boolean;

const SQUARE = { width: 500, height: 500 };
const WIDE = { width: 1000, height: 500 };
const TALL = { width: 500, height: 1000 };

const maskOf = (...shapes: Shape[]) =>
  new Uint8Array(200 * 200).map((_, index) =>
    Number(shapes.some((has) => has(index % 200, Math.floor(index / 200)))),
  );

const block =
  (left: number, top: number, width: number, height: number): Shape =>
  (x, y) =>
    x >= left && x < left + width && y >= top && y < top + height;

/**
 * Turned by 30° about (100, 100): a pixel belongs when its distances along and across the turned
 * axes stay within half the size.
 */
const tilted =
  (width: number, height: number): Shape =>
  (x, y) => {
    const [cos, sin] = [Math.cos(Math.PI / 6), Math.sin(Math.PI / 6)];
    const [along, across] = [(x - 100) * cos + (y - 100) * sin, (y - 100) * cos - (x - 100) * sin];
    return Math.abs(along) <= width / 2 && Math.abs(across) <= height / 2;
  };

const disc: Shape = (x, y) => Math.hypot(x - 100.3, y - 99.8) <= 70.5;

// Expected are cx, cy, w, h and the angle. The blocks at opposite edges hold the bytes 199 and
// 200, neighbours in the array but not in the picture, so a row must not run on into the next. The
// target's proportions decide which side counts as the width.
it.each<[string, Shape[], PixelSize, number[]]>([
  ["the larger of two squares", [block(0, 0, 8, 8), block(37, 61, 81, 81)], SQUARE, [77, 101, 80, 80, 0]],
  [
    "the first of two that touch at a corner",
    [block(0, 0, 11, 11), block(11, 11, 11, 11)],
    WIDE,
    [5, 5, 10, 10, 0],
  ],
  ["one of two at opposite edges", [block(189, 0, 11, 11), block(0, 1, 9, 9)], SQUARE, [194, 5, 10, 10, 0]],
  ["a tilted bar", [tilted(120, 40)], SQUARE, [100, 100, 120, 40, 30]],
  ["a tilted bar for a tall target", [tilted(120, 40)], TALL, [100, 100, 40, 120, -60]],
  ["a tilted square", [tilted(100, 100)], SQUARE, [100, 100, 100, 100, 30]],
  ["a disc", [disc], SQUARE, [100, 100, 140, 140, 0]],
  ["an upright bar for a wide target", [block(10, 10, 5, 21)], WIDE, [12, 20, 20, 4, 90]],
  ["an upright bar for a square target", [block(10, 10, 5, 21)], SQUARE, [12, 20, 4, 20, 0]],
  ["a bar two pixels thick", [block(10, 10, 2, 101)], TALL, [10.5, 60, 1, 100, 0]],
])("measures %s", (_, shapes, target, expected) => {
  const { cx, cy, w, h, angleDeg } = maskToRegion(maskOf(...shapes), 200, 200, target)!;
  expect([cx, cy, w, h, angleDeg]).toEqual(expected.map((value) => expect.closeTo(value, 0)));
});

// The speck has 39 pixels, one short of the 40 that a mask of this size demands. The lines have
// enough pixels but measure 0 across.
it.each<[string, Uint8Array]>([
  ["nothing", maskOf()],
  ["a speck", maskOf(block(5, 5, 13, 3))],
  ["a level line", maskOf(block(5, 5, 100, 1))],
  ["an upright line", maskOf(block(77, 5, 1, 100))],
  ["a mask of another size", new Uint8Array(10).fill(1)],
])("finds no print in %s", (_, mask) => {
  expect(maskToRegion(mask, 200, 200, WIDE)).toBeNull();
});

it("scales the region to the picture, and refuses one that covers more than 45 % of it", () => {
  const find = (height: number) => {
    const decoded = {
      mask: maskOf(block(0, 0, 181, height)),
      width: 200,
      height: 200,
      score: 0.8,
      lowResMask: new Float32Array(),
    };
    return findPrint(decoded, { width: 400, height: 400 }, WIDE);
  };
  // The block measures 180 × 100 and doubles to 360 × 200, which is 72,000 of 160,000 pixels:
  // exactly 45 %, and still accepted. One more row makes it 72,720.
  expect(find(101)).toMatchObject({
    region: { cx: 180, cy: 100, w: 360, h: 200 },
    reasons: ["mask-rescaled"],
  });
  expect(find(102)).toEqual({ region: null, confidence: 0.8, reasons: ["mask-rescaled", "oversized"] });
});
