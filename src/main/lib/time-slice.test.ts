/*
 * Drives a faked clock to show when a sliced loop gives way to the event loop.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { forEachInSlices } from "./time-slice";

it("lets other work run once a slice is spent, and not before", async () => {
  let nowMs = 0;
  const clock = vi.spyOn(performance, "now").mockImplementation(() => nowMs);
  onTestFinished(() => clock.mockRestore());
  const order: unknown[] = [];
  setImmediate(() => order.push("request"));

  // At 51 ms the 12 ms slice is over, so the pending immediate runs before index 2.
  await forEachInSlices([1, 50, 1], (costMs, index) => {
    nowMs += costMs;
    order.push(index);
  });

  expect(order).toEqual([0, 1, "request", 2]);
});
