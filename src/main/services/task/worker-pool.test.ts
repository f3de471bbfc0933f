/*
 * Checks how many items the pool runs at once, the order of its results and what it does after a
 * failure. The items wait on turns of the event loop or on a gate, so the tests decide which of
 * them overlap. What happened is read from counters and a history list that the work itself fills.
 */
import { gate } from "@kit/tasks";
import { yieldToEventLoop } from "@main/lib/time-slice";
import { expect, it } from "vitest";
import { TaskCancelledError } from "./task";
import { runWorkerPool } from "./worker-pool";

it.each([
  { limit: 3, workers: 3 },
  { limit: 0, workers: 1 },
  { limit: 99, workers: 5 },
])("runs $workers at a time under a limit of $limit and keeps the order", async ({ limit, workers }) => {
  let inFlight = 0;
  let mostInFlight = 0;

  // With three workers the first item, at nine turns, outlasts its neighbours, so results stored
  // as they finish would be out of order. A limit of 0 is raised to 1, and 99 is cut to the five
  // items.
  const results = await runWorkerPool(limit, [9, 1, 4, 2, 1], async (turns, index) => {
    mostInFlight = Math.max(mostInFlight, ++inFlight);
    for (let turn = 0; turn < turns; turn++) await yieldToEventLoop();
    inFlight--;
    return index;
  });

  expect({ results, mostInFlight }).toEqual({ results: [0, 1, 2, 3, 4], mostInFlight: workers });
});

it("puts the answer of onError in a failed item's place", async () => {
  const results = await runWorkerPool(
    2,
    ["a", "bad", "c"],
    async (item) => (item === "bad" ? Promise.reject("broken") : item),
    (item, index, error) => `${item} ${index} ${error}`,
  );

  expect(results).toEqual(["a", "bad 1 broken", "c"]);
});

it.each([
  ["without onError", undefined],
  [
    "that onError passes on",
    (_item: string, _index: number, error: unknown) => {
      throw error;
    },
  ],
])("after a failure %s, starts no item and waits for those in flight", async (_, onError) => {
  const slow = gate();
  const history: string[] = [];
  const work = async (item: string) => {
    history.push(`start ${item}`);
    if (item === "bad") throw new TaskCancelledError();
    await slow.opened;
    history.push(`end ${item}`);
  };

  const pool = runWorkerPool(2, ["slow", "bad", "later"], work, onError).catch((error) => {
    history.push(error.name);
  });
  // Gives the pool the chance to fail too early: "slow" is still held at the gate, so an early
  // failure would put the error's name before "end slow".
  await yieldToEventLoop();
  slow.open();
  await pool;

  expect(history).toEqual(["start slow", "start bad", "end slow", "TaskCancelledError"]);
});
