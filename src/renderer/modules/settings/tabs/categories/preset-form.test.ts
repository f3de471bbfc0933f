/*
 * Checks that a size typed with bleed is stored without it.
 */
import type { CategoryWithCount } from "@shared/types";
import { expect, it } from "vitest";
import { presetFields, presetFormOf } from "./preset-form";

it("takes off a delivery size the bleed of each of its edges", () => {
  // Each edge has its own decimal place, so a mixed-up edge would show: 5020 − (4000 + 20) = 1000
  // across and 1301 − (1 + 300) = 1000 down.
  const stored = presetFormOf({ bleed: { top: 1, right: 20, bottom: 300, left: 4000 } } as CategoryWithCount);
  const typed = {
    width: "5020",
    height: "1301",
    typedAs: { width: "delivery", height: "delivery" },
  } as const;

  expect(presetFields({ ...stored, ...typed }, stored)).toMatchObject({ width: 1000, height: 1000 });
});
