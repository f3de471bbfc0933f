import { randomVector } from "@kit/vectors";
import { TimeSlice } from "@main/lib/time-slice";
import { expect, it } from "vitest";
import { measureLikeness } from "./likeness";

let lastLabelId = 0;

it.each([
  ["stay the same", [1, 2, 3, 4]],
  ["get two more", [1, 2, 3, 4, 5, 6]],
  ["lose the last", [1, 2, 3]],
  ["lose one and get another", [1, 3, 4, 5]],
  ["have one picture replaced", [1, 9, 3, 4]],
])("answers as for a new label when the examples %s", async (_, seeds) => {
  const [taughtId, newId] = [++lastLabelId, ++lastLabelId];
  await measure(taughtId, [1, 2, 3, 4]);

  expect(await measure(taughtId, seeds)).toEqual(await measure(newId, seeds));
});

function measure(labelId: number, seeds: number[]) {
  return measureLikeness(labelId, seeds.map(randomVector), new TimeSlice());
}
