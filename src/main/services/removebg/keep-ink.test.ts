import type { Raster } from "@main/lib/raster";
import { expect, it } from "vitest";
import { keepEnclosedInk, keepLooseInk } from "./keep-ink";

/** A blank is transparent, "#" is ink that the model keeps, and "." ink that it drops. */
// biome-ignore format: the rows are a picture
const BEFORE = [
  "..... ### .",
  "..#.. #.#  ",
  "..... ### .",
];
// biome-ignore format: the rows are a picture
const AFTER = [
  "..... ### #",
  "..#.. ###  ",
  "..... ### #",
];

it("keeps enclosed ink and small loose pieces, but not the background of a large one", async () => {
  const pixels = [...BEFORE.join("")];
  const raster = (channels: 1 | 4, values: number[]): Raster => ({
    width: 11,
    height: 3,
    channels,
    data: Uint8Array.from(values),
  });
  const picture = raster(
    4,
    pixels.flatMap((pixel) => [0, 0, 0, pixel === " " ? 0 : 255]),
  );

  const alpha = await keepEnclosedInk(
    raster(
      1,
      pixels.map((pixel) => (pixel === "#" ? 255 : 0)),
    ),
  );
  await keepLooseInk(alpha, picture);

  expect(pixels.map((pixel, index) => (alpha.data[index] === 255 ? "#" : pixel)).join("")).toBe(
    AFTER.join(""),
  );
});
