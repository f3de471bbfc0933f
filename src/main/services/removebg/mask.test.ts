/*
 * These tests pin down how a mask is judged, how its values become alpha, and how it is kept on
 * disk. Small generated rasters go through the rules for inversion and background bias, then the
 * alpha tables are checked at chosen values. The cache tests write real files in a temporary
 * folder and compare exact bytes.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import type { Raster } from "@main/lib/raster";
import { describe, expect, it } from "vitest";
import { readMaskCache, writeMaskCache } from "./mask-cache";
import { alphaTable, estimateBackgroundBias, shouldInvertMask } from "./mask-rules";

function maskOf(width: number, height: number, valueAt: (x: number, y: number) => number): Raster {
  const data = new Uint8Array(width * height).map((_, index) =>
    valueAt(index % width, Math.floor(index / width)),
  );
  return { data, width, height, channels: 1 };
}

/**
 * True from 100 to 299 on both axes, which on a 400 × 400 mask is a block that touches no edge.
 */
const inMiddle = (x: number, y: number) => [x, y].every((position) => position >= 100 && position < 300);

it.each<[string, Raster, boolean, number]>([
  ["a clean background", maskOf(400, 400, (x, y) => (inMiddle(x, y) ? 255 : 0)), false, 6],
  ["a hazy background", maskOf(400, 400, (x) => (x < 200 ? 20 : 70)), false, 64],
  ["a marked background", maskOf(400, 400, (x, y) => (inMiddle(x, y) ? 0 : 200)), true, 0],
  ["a cleanly marked background", maskOf(400, 400, (x, y) => (inMiddle(x, y) ? 0 : 250)), true, 11],
  ["a subject that fills 85 % of the corners", maskOf(400, 400, (x) => (x < 12 ? 10 : 255)), false, 16],
  ["a subject that fills more of them", maskOf(400, 400, (x) => (x < 11 ? 10 : 255)), false, 0],
  ["a strip", maskOf(19, 400, (_, y) => (y < 100 || y >= 300 ? 255 : 0)), false, 0],
])("reads %s", (_, mask, inverted, bias) => {
  // The expected bias of a fairly even background lies 6 above it: 0 gives 6, 10 gives 16, and 250
  // read inverted is 5 and gives 11.
  expect([shouldInvertMask(mask), estimateBackgroundBias(mask, inverted)]).toEqual([inverted, bias]);
});

it("cuts off softly", () => {
  const table = alphaTable(6, false);
  expect([0, 3, 6, 7, 38, 70, 255].map((value) => table[value])).toEqual([0, 1, 3, 0, 128, 255, 255]);
  // The inverted table is the plain one read from its other end, so value 0 gets what 255 got.
  expect(alphaTable(6, true)).toEqual(table.toReversed());
  expect(Math.max(...alphaTable(255, false))).toBe(3);
});

it.each([64, 148, 191])("still rises gradually from a cutoff of %i", (base) => {
  const table = alphaTable(base, false);
  expect(table[base + 1]).toBeLessThanOrEqual(3);
  expect(table[base + 32]).toBe(128);
});

describe("the cache file", () => {
  const mask = maskOf(2, 1, (x) => 7 + x);
  const HEX = ["4d565247", "204b5341", "02000000", "02000000", "01000000", "0708"].join("");

  it("is a header and the bytes, and is read only for its own size", async () => {
    const path = join(tempDir(), "0.mask");
    await expect(writeMaskCache(path, { ...mask, height: 3 })).rejects.toThrow("mask 长度不符");
    expect(await readMaskCache(path, mask)).toBeNull();

    await writeMaskCache(path, mask);

    expect(readFileSync(path, "hex")).toBe(HEX);
    expect([...(await readMaskCache(path, mask))!.data]).toEqual([7, 8]);
    // A 1 × 2 mask has as many bytes as the 2 × 1 one, so only comparing the sides can tell them
    // apart.
    expect(await readMaskCache(path, { width: 1, height: 2 })).toBeNull();
  });

  it.each([
    HEX.slice(0, 38),
    HEX.slice(0, -2),
    `${HEX}00`,
    HEX.replace("204b", "214b"),
    HEX.replace("4102", "4101"),
  ])("counts as missing when it reads %s", async (hex) => {
    const path = join(tempDir(), "0.mask");
    writeFileSync(path, hex, "hex");
    expect(await readMaskCache(path, mask)).toBeNull();
  });
});
