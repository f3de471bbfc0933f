import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { drawSvg } from "@main/lib/sharp";
import type { Sharp } from "sharp";
import { expect, it } from "vitest";
import {
  compositionDistance,
  compositionFromText,
  compositionToText,
  computeCompositions,
} from "./composition";

const RING = `<circle cx="50" cy="50" r="40" fill="none" stroke="#c33" stroke-width="9"/>`;
const CROSS = `<path d="M50 6V94M6 50H94" stroke="#36c" stroke-width="16"/>`;
const STAR = `<path d="M50 5 61 39H97L68 60 79 95 50 73 21 95 32 60 3 39H39Z" fill="#fb0"/>`;
/** White on white there is nothing to see of it. */
const LETTER = `<path d="M20 90V10L80 90V10" fill="none" stroke="#fff" stroke-width="9"/>`;

const draw = (shape: string) =>
  drawSvg(
    `<svg xmlns="http://www.w3.org/2000/svg" width="700" height="700" viewBox="0 0 100 100">${shape}</svg>`,
  );

async function compositionsOf(picture: Sharp, filename = "a.png") {
  const path = join(tempDir(), filename);
  await picture.toFile(path);
  return computeCompositions(path);
}

it.each([
  ["a ring", RING, "white"],
  ["a cross", CROSS, "white"],
  ["a star", STAR, "black"],
  ["a white letter", LETTER, "black"],
])("keeps copies of %s close, and other designs far away", async (_name, shape, background) => {
  const design = await compositionsOf(draw(shape));

  const small = await compositionsOf(draw(shape).resize(420));
  const flat = await compositionsOf(draw(shape).flatten({ background }).jpeg({ quality: 70 }), "a.jpg");
  const marked = await compositionsOf(draw(`${shape}<circle cx="97" cy="97" r="2" fill="#888"/>`));
  const withMargins = await compositionsOf(draw(shape).extend({ left: 300, top: 90, background: "#0000" }));
  expect(compositionDistance(design, small)).toBeLessThanOrEqual(2);
  for (const copy of [marked, withMargins]) expect(compositionDistance(design, copy)).toBeLessThanOrEqual(6);
  expect(compositionDistance(design, flat)).toBeLessThanOrEqual(4);

  for (const other of [RING, CROSS, STAR, LETTER].filter((candidate) => candidate !== shape))
    expect(compositionDistance(design, await compositionsOf(draw(other)))).toBeGreaterThan(12);
});

it("reads back what it wrote, and has nothing to compare of a blank picture", async () => {
  const design = await compositionsOf(draw(STAR));
  const stored = design.map(compositionToText).map(compositionFromText);

  expect(compositionDistance(design, stored)).toBe(0);
  expect(compositionDistance(design, await compositionsOf(draw("")))).toBeNull();
});
