/*
 * Pins the outlines as path text in a frame of 1000 by 1000, then which shapes cut a canvas at
 * all.
 */
import type { BoardClipShape } from "@shared/types";
import { expect, it } from "vitest";
import { shapeCuts, shapeOutlinePath } from "./clip-shape";

const outline = (shape: BoardClipShape) => shapeOutlinePath(shape, 1000, 1000);

it("cuts the corners of an upright octagon, and stands a turned one on a vertex", () => {
  expect(outline({ kind: "octagon", cutDepth: 0.25, rotation: 0 })).toBe(
    "M250 0 L750 0 L1000 250 L1000 750 L750 1000 L250 1000 L0 750 L0 250 Z",
  );
  // The depth of 0.2 shrinks the radius from 500 to 400, so the first vertex is (500, 100) and the
  // third (900, 500). Rounding hides the remainders of sine and cosine.
  const turned = outline({ kind: "octagon", cutDepth: 0.2, rotation: 45 }).match(/[\d.]+/g) ?? [];
  expect(turned.slice(0, 6).map((number) => Math.round(Number(number)))).toEqual([
    500, 100, 783, 217, 900, 500,
  ]);
});

// The radius reaches 500, so the straight top edge from M500 to H500 has no length left.
it("rounds a square into its circle at 50 percent", () => {
  expect(outline({ kind: "roundedRect", radius: 50 })).toMatch(/^M500 0 H500 a500 500 0 0 1 500 500 V500 /);
});

// A text is no finite number and counts as 0 like NaN, so none of it gets into the path.
it.each([
  { given: 80, radius: 50, cutDepth: 0.5 },
  { given: -10, radius: 0, cutDepth: 0 },
  { given: NaN, radius: 0, cutDepth: 0 },
  { given: '"/><image href="secret.png' as unknown as number, radius: 0, cutDepth: 0 },
])("keeps the parameter $given within its bounds", ({ given, radius, cutDepth }) => {
  expect(outline({ kind: "roundedRect", radius: given })).toBe(outline({ kind: "roundedRect", radius }));
  expect(outline({ kind: "octagon", cutDepth: given, rotation: 0 })).toBe(
    outline({ kind: "octagon", cutDepth, rotation: 0 }),
  );
});

it("lets only a template cut a canvas that is not square", () => {
  const shapes = [
    undefined,
    { kind: "square" },
    { kind: "circle" },
    { kind: "custom", templateId: 1 },
  ] as const;
  // The width stays 800, so the height alone decides whether the canvas is square.
  const cuts = (height: number) => shapes.map((shape) => shapeCuts(shape, { width: 800, height }));
  expect(cuts(800)).toEqual([false, false, true, true]);
  expect(cuts(1000)).toEqual([false, false, false, true]);
});
