import { roughly, testBoard } from "@kit/boards";
import { ZERO_BLEED } from "@shared/constants";
import { expect, it } from "vitest";
import { boardLayout, proxyPointAt, resizedTo } from "./geometry";
import { snapCorner, snapImage, snapSide } from "./snapping";

/** The crop frame spans 40 to 160 on both axes, at 0.12 board pixels to a target pixel. */
const LAYOUT = boardLayout(200, { width: 1000, height: 1000 }, ZERO_BLEED);

it.each([
  { name: "the nearer of two edges", scale: 0.95, x: 102, snapped: 103, guide: 160 },
  { name: "an edge before the nearer centre", scale: 0.95, x: 99.5, snapped: 97, guide: 40 },
  { name: "the centre", scale: 0.5, x: 105, snapped: 100, guide: 100 },
  { name: "nothing beyond six pixels", scale: 0.5, x: 107, snapped: 107, guide: undefined },
])("snaps a dragged image to $name", ({ scale, x, snapped, guide }) => {
  expect(snapImage({ x, y: 10 }, testBoard({ scaleX: scale }), LAYOUT)).toEqual({
    position: roughly({ x: snapped, y: 10 }),
    guides: { v: guide },
  });
});

it.each([
  { rotation: 0, handle: "top-center", guides: { h: 100 } },
  { rotation: 180, handle: "middle-right", guides: { v: 40 } },
  { rotation: 90, handle: "middle-right", guides: { h: 100 } },
  { rotation: 30, handle: "middle-right", guides: {} },
])(
  "snaps the $handle handle at $rotation° in the direction in which it moves",
  ({ rotation, handle, guides }) => {
    expect(snapSide({ x: 44, y: 97 }, handle, testBoard({ rotation }), LAYOUT).guides).toEqual(guides);
  },
);

it.each([
  {
    name: "both edges",
    height: 1000,
    rotation: 0,
    at: [157, 158],
    to: [160, 160],
    guides: { v: 160, h: 160 },
  },
  { name: "the outer edge", height: 960, rotation: 0, at: [161, 157], to: [165, 160], guides: { h: 160 } },
  { name: "the outer edge", height: 960, rotation: 90, at: [157, 161], to: [160, 165], guides: { v: 160 } },
  { name: "a centre line", height: 600, rotation: 0, at: [138, 97], to: [140, 100], guides: { h: 100 } },
  { name: "nothing", height: 1000, rotation: 30, at: [157, 158], to: [157, 158], guides: {} },
])("snaps a corner to $name at $rotation°, and keeps the proportions", (corner) => {
  const [[atX = 0, atY = 0], [x, y]] = [corner.at, corner.to];
  const board = testBoard({ proxyHeight: corner.height, rotation: corner.rotation });
  expect(snapCorner({ x: atX, y: atY }, { x: 40, y: 40 }, board, LAYOUT)).toEqual({
    position: roughly({ x, y }),
    guides: corner.guides,
  });
});

it.each([
  { name: "no flip", canvas: { scaleY: 3, rotation: 30 }, flipX: true, flipY: false },
  { name: "a flip of the height", canvas: { scaleY: -3, rotation: 30 }, flipX: true, flipY: true },
  { name: "a flip of the width", canvas: { scaleY: -3, rotation: -150 }, flipX: false, flipY: false },
  { name: "a flip of both", canvas: { scaleY: 3, rotation: -150 }, flipX: false, flipY: true },
])("reads $name from a resized image", ({ canvas, flipX, flipY }) => {
  const board = testBoard({ rotation: 30, flipX: true });
  expect(resizedTo({ x: 112, y: 100, scaleX: 2, ...canvas }, board, LAYOUT)).toEqual(
    roughly({ offsetX: 100, offsetY: 0, scaleX: 2, scaleY: 3, flipX, flipY }),
  );
});

it("finds the proxy's pixel under the pointer through offset, turn, scale and flip", () => {
  const board = testBoard({ offsetX: 100, rotation: 90, scaleX: 2, flipX: true });
  expect(proxyPointAt({ x: 100, y: 124 }, board, LAYOUT)).toEqual(roughly({ x: 400, y: 600 }));
  expect(proxyPointAt({ x: 200, y: 100 }, board, LAYOUT)).toEqual(roughly({ x: 500, y: 0 }));
});
