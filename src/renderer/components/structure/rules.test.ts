import { expect, it } from "vitest";
import { nextCodeSuggestion, parseSize, sampleFilename } from "./rules";

const LETTERS = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"];

it("suggests the first free code", () => {
  const all = [...LETTERS, ...LETTERS.flatMap((first) => LETTERS.map((second) => first + second))];
  expect([[..."ABCDEG"], LETTERS, [...LETTERS, "AA"], all].map(nextCodeSuggestion)).toEqual([
    "F",
    "AA",
    "AB",
    "ZZZ",
  ]);
});

it.each([
  [[""], false, "…_000001.jpg"],
  [[undefined, "T"], false, "…_T_000001.jpg"],
  [["A", "T", ""], true, "A_T_000001.jpg"],
  [["A", "", "DOG"], true, "A_…_DOG_000001.jpg"],
  [["", "", ""], true, "…_000001.jpg"],
])("previews the item code of %j", (parts, dropEmptyTail, sample) => {
  expect(sampleFilename(parts, dropEmptyTail)).toBe(sample);
});

it("reads a size as two positive whole numbers, or none at all", () => {
  expect(parseSize(" ", "")).toEqual({});
  expect(parseSize(" 800", "600")).toEqual({ size: { width: 800, height: 600 } });
  for (const wrong of ["", "0", "12.5", "-3", "x"]) {
    expect([parseSize("800", wrong).size, parseSize(wrong, "600").size]).toEqual([undefined, undefined]);
  }
});
