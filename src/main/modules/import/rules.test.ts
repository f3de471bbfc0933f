import { expect, it } from "vitest";
import { ratioMatches } from "./rules";

it.each([
  [1019, 1000, true],
  [1020, 1000, false],
  [981, 1000, true],
  [979, 1000, false],
  [0, 0, true],
])("judges %i × %i against a square preset", (width, height, passes) => {
  expect(ratioMatches(width, height, { width: 500, height: 500 })).toBe(passes);
});
