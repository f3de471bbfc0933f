/*
 * Checks names that Windows would refuse, and near misses such as "COM10" that must stay
 * unchanged. "CON. " loses its ending first, then gains the underscore; ".." is trimmed to
 * nothing.
 */
import { expect, it } from "vitest";
import { sanitizeFilename } from "./filename";

it.each([
  ['a<b>c:d"e/f\\g|h?i*j', "a_b_c_d_e_f_g_h_i_j"],
  ["a\u0000b\u001fc", "a_b_c"],
  ["../up", ".._up"],
  ["CON", "_CON"],
  ["nul.jpg", "_nul.jpg"],
  ["Com1", "_Com1"],
  ["lpt9.png", "_lpt9.png"],
  ["CON. ", "_CON"],
  ["conan.png", "conan.png"],
  ["COM10", "COM10"],
  ["设计稿. . ", "设计稿"],
  [" .hidden", " .hidden"],
  ["..", "file"],
])("makes %j the file name %j", (name, safe) => {
  expect(sanitizeFilename(name)).toBe(safe);
});

it("uses the given fallback when nothing is left", () => {
  expect(sanitizeFilename(" . ", "img")).toBe("img");
});
