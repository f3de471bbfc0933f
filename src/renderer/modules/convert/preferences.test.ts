/*
 * Checks that unusable stored text reads as the defaults, and that presets of older forms still
 * load.
 */
import { expect, it } from "vitest";
import { parseShapePresets, parseToolbarPrefs } from "./preferences";

it.each([
  "{broken",
  "null",
  '{"cols":9,"rotateStepDeg":0.05,"scaleStepPct":600,"srScale":5,"cpMB":0,"template":""}',
  '{"cols":"3","cpMB":"2","format":"gif","srMode":1,"toolbarMode":true,"template":7}',
])("reads %s as the defaults", (stored) => {
  // Compared with what null gives, so the defaults can change without touching this test.
  expect(parseToolbarPrefs(stored)).toEqual(parseToolbarPrefs(null));
});

// A rotation of 90 becomes 0, and the entry without a `cutDepth` is dropped.
it("reads shape presets of the older forms, and skips what is none", () => {
  const rr = [25, { name: "杯垫", value: 40 }, "x", null];
  const oc = [{ cutDepth: 0.3, rotation: 45 }, { name: "钟", cutDepth: 0.1, rotation: 90 }, { name: "空" }];
  expect(parseShapePresets(JSON.stringify({ rr, oc }))).toEqual({
    rr: [
      { name: "25%", value: 25 },
      { name: "杯垫", value: 40 },
    ],
    oc: [
      { name: "30% · 45°", cutDepth: 0.3, rotation: 45 },
      { name: "钟", cutDepth: 0.1, rotation: 0 },
    ],
  });
});
