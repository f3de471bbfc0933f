/*
 * Holds `workAhead` to its order of results, to its limit on how far it runs ahead, and to waiting
 * for running work when the loop is left.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, it } from "vitest";
import { MAX_ITEMS_AHEAD, workAhead } from "./work-ahead";

const numbers = Array.from({ length: 3 * MAX_ITEMS_AHEAD }, (_, index) => index);

it("gives each item its own result or error, in order, whichever is ready first", async () => {
  // Of items started together, later ones tend to finish first: item 0 sleeps for 7 ms, item 6 for
  // 1 ms.
  const prepare = (item: number) => (item === 2 ? Promise.reject("broken") : sleep(7 - (item % 7), item));

  const outcomes: unknown[] = [];
  for await (const { prepared } of workAhead(numbers, prepare)) outcomes.push(await prepared.catch(String));

  expect(outcomes).toEqual(numbers.map((item) => (item === 2 ? "broken" : item)));
});

it("runs only so far ahead of a turn that takes long", async () => {
  let begun = 0;

  for await (const _ of workAhead(numbers, async () => begun++)) {
    // The pause lets the lead fill up. Leaving in the first turn means that no finished turn makes
    // room for another item.
    await sleep(5);
    break;
  }

  expect(begun).toBe(MAX_ITEMS_AHEAD);
});

it("begins nothing more once the loop is left, and waits for what is under way", async () => {
  const [begun, ended]: [number[], number[]] = [[], []];
  async function prepare(item: number, stopped: AbortSignal) {
    begun.push(item);
    // Each call keeps its worker until the stop, so items queued behind them never begin.
    while (!stopped.aborted) await sleep(1);
    await sleep(5);
    ended.push(item);
  }

  for await (const _ of workAhead(numbers, prepare)) break;

  expect(begun.length).toBeGreaterThan(1);
  expect(begun.length).toBeLessThan(MAX_ITEMS_AHEAD);
  expect(ended.toSorted()).toEqual(begun.toSorted());
});
