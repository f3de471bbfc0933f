/*
 * Runs one list of codes through both checks, so their differences show side by side.
 */
import { expect, it } from "vitest";
import { groupCodeError, structureCodeError } from "./structure-names";

it("takes what can be a folder and be read back from an item code", () => {
  const codes = ["A", "ABC", "ABCD", "A1", "a", "A B", "", "NUL", "CON", "DOG2", "2DOG", "狗"];

  // "NUL" and "CON" have the right shape but fail as reserved folder names.
  expect(codes.filter((code) => !structureCodeError(code))).toEqual(["A", "ABC"]);
  expect(codes.filter((code) => !groupCodeError(code))).toEqual([
    "A",
    "ABC",
    "ABCD",
    "A1",
    "NUL",
    "CON",
    "DOG2",
  ]);
});
