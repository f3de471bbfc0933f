/*
 * Checks the item code format in both directions: parts become text and the same text gives the
 * parts back, while text outside the pattern parses to null instead of throwing.
 */
import { expect, it } from "vitest";
import { namingService } from "./index";

it.each([
  ["A_T_DOG_000001", { storeCode: "A", categoryCode: "T", groupCode: "DOG", seq: 1 }],
  ["B_M_X1_999999", { storeCode: "B", categoryCode: "M", groupCode: "X1", seq: 999_999 }],
  ["A_T_3D_000001", { storeCode: "A", categoryCode: "T", groupCode: "3D", seq: 1 }],
  ["ABC_DEF_000000", { storeCode: "ABC", categoryCode: "DEF", groupCode: null, seq: 0 }],
])("builds and parses %s", (code, parts) => {
  expect(namingService.build(parts)).toBe(code);
  expect(namingService.parse(code)).toEqual(parts);
});

it("leaves out an empty group code and never cuts a long number", () => {
  // Padding only lengthens: seq 1000000 has seven digits already and stays whole, although `parse`
  // refuses the result.
  expect(namingService.build({ storeCode: "A", categoryCode: "T", groupCode: "", seq: 1_000_000 })).toBe(
    "A_T_1000000",
  );
});

it.each([
  "a_t_000001",
  "A_T_00001",
  "A_T_1000000",
  "ABCD_T_000001",
  "A_T_DOG",
  "A_T__000001",
  "A_000001",
  "A_T_DOG_CAT_000001",
  " A_T_000001",
  "A_T_000001\n",
])("does not take %j for an item code", (name) => {
  expect(namingService.parse(name)).toBeNull();
});
