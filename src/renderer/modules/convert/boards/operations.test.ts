/*
 * Checks the board operations as pure functions, by comparing the returned board with scales,
 * offsets and angles worked out by hand. Most cases use a frame twice as wide as high, so that a
 * mix-up of the axes shows.
 */
import { roughly, testBoard } from "@kit/boards";
import type { BoardItem, BoardOp } from "@shared/types";
import { expect, it } from "vitest";
import { applyAlign, applyOp, applyPercentScale, applyRotation, applyStepScale } from "./operations";

const WIDE = { width: 2000, height: 1000 };

// The expected scales follow from an image of 1000 by 1000. Covering at 30° needs 2000 × cos 30° +
// 1000 × sin 30° = 2232 px of width, hence 2.2321. Stretching at 30° would need a negative height,
// (866 − 1000) / 0.5, so it falls back to that same cover scale; at 45° the divisor vanishes.
it.each<[BoardOp, number, number, number]>([
  ["cover", 0, 2, 2],
  ["cover", 30, 2.2321, 2.2321],
  ["contain", 90, 1, 1],
  ["contain", 45, Math.SQRT1_2, Math.SQRT1_2],
  ["stretch", 0, 2, 1],
  ["stretch", 90, 1, 2],
  ["stretch", 10, 1.9112, 0.6784],
  // No rectangle at these angles has the frame as its box.
  ["stretch", 30, 2.2321, 2.2321],
  ["stretch", 45, 2.1213, 2.1213],
])("%s at %d° centres the image at a scale that is its new 100 %%", (op, rotation, scaleX, scaleY) => {
  // The offsets start away from zero to prove that they are cleared, and the flip is set to prove
  // that it survives.
  const board = testBoard({ rotation, offsetX: 40, offsetY: -7, flipX: true });
  expect(applyOp(board, op, WIDE)).toMatchObject(
    roughly({
      scaleX,
      scaleY,
      baseScaleX: scaleX,
      baseScaleY: scaleY,
      offsetX: 0,
      offsetY: 0,
      rotation,
      flipX: true,
    }),
  );
});

it("resets everything but the colour", () => {
  const edits: Partial<BoardItem> = {
    scaleX: 3,
    rotation: 90,
    flipY: true,
    offsetX: 5,
    clipShape: { kind: "circle" },
  };
  // `toEqual` ignores keys that are undefined, so the `clipShape: undefined` left by a reset
  // matches a board without one.
  expect(applyOp(testBoard({ ...edits, bgColor: "#123456" }), "reset", WIDE)).toEqual(
    testBoard({ scaleX: 2, scaleY: 2, baseScaleX: 2, baseScaleY: 2, bgColor: "#123456" }),
  );
});

it("aligns the box of the turned image, larger than the frame or smaller", () => {
  const frame = { width: 800, height: 800 };
  // Scaled to 1200 by 400 and turned by 90°, the image has a box of 400 by 1200. Left is −(800 −
  // 400) / 2 = −200, and top is −(800 − 1200) / 2 = 200.
  const board = testBoard({ scaleX: 1.2, scaleY: 0.4, rotation: 90 });
  expect(applyAlign(board, frame, -1, -1)).toMatchObject(roughly({ offsetX: -200, offsetY: 200 }));
  expect(applyAlign(board, frame, 1, 0)).toMatchObject(roughly({ offsetX: 200, offsetY: 0 }));
});

it("scales by steps and to a percentage of each axis's base, within limits", () => {
  const board = testBoard({ scaleX: 1.5, scaleY: 0.8, baseScaleX: 1, baseScaleY: 0.5 });
  expect(applyStepScale(board, WIDE, 1, 10)).toMatchObject(roughly({ scaleX: 1.6, scaleY: 0.85 }));
  expect(applyStepScale(board, WIDE, -1, 500)).toMatchObject({ scaleX: 0.01, scaleY: 0.01 });
  // The width becomes 2 × its base of 1, and the height follows the present proportions, 2 × 0.8 /
  // 1.5 = 1.0667, not its own base.
  expect(applyPercentScale(board, 200)).toMatchObject(roughly({ scaleX: 2, scaleY: 1.0667 }));
  expect(applyPercentScale(board, 5000).scaleX).toBe(20);
});

// The limit is 20 or twice the cover scale, whichever is larger. A strip 40 high covers at 1000 /
// 40 = 25, so its limit is 50 and a step of 2.5 fits.
it.each([
  ["stops at the limit", { scaleX: 19.95, baseScaleX: 2 }, 20],
  ["grows a strip whose cover lies above the limit", { proxyHeight: 40, scaleX: 25, baseScaleX: 25 }, 27.5],
  ["never shrinks what is beyond the limit", { scaleX: 40, baseScaleX: 2 }, 40],
])("a step up %s", (_, fields, scaleX) => {
  expect(applyStepScale(testBoard(fields), WIDE, 1, 10).scaleX).toBe(scaleX);
});

it("turns within a full circle, and many small steps end on an exact right angle", () => {
  expect(applyRotation(testBoard({ rotation: 10 }), -20).rotation).toBe(350);
  expect(applyRotation(testBoard({ rotation: 270 }), 90).rotation).toBe(0);
  let board = testBoard();
  // Adding 0.1 repeatedly drifts in floating point; rounding to microdegrees at each turn is what
  // lets `toBe` demand exactly 90.
  for (let step = 0; step < 900; step++) board = applyRotation(board, 0.1);
  expect(board.rotation).toBe(90);
});
