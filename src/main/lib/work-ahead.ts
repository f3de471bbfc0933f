import { availableParallelism } from "node:os";
import { limitConcurrency } from "@shared/limit-concurrency";
import { TimeSlice } from "./time-slice";

/** Two more than there are cores, because some of them are always waiting for the disk. */
const WORKERS = availableParallelism() + 2;
/** One large picture takes as long as thirty small ones, and no worker should be idle while it is awaited. */
export const MAX_ITEMS_AHEAD = 6 * WORKERS;

export interface Turn<Item, Result> {
  item: Item;
  index: number;
  /** Fails with this item's own error. */
  prepared: Promise<Result>;
}

/**
 * Gives the items in their order, while `prepare` already works on the following ones on all cores.
 * However the loop over it is left, it is left only when no `prepare` is running any more; `stopped` lets
 * those under way end early. Items that use all cores by themselves need fewer `workers`.
 */
export async function* workAhead<Item, Result>(
  items: readonly Item[],
  prepare: (item: Item, stopped: AbortSignal) => Promise<Result>,
  workers = WORKERS,
): AsyncGenerator<Turn<Item, Result>> {
  const stop = new AbortController();
  const whenWorkerIsFree = limitConcurrency(workers);
  const begun: Turn<Item, Result>[] = [];
  const waiting = items.entries();
  const slice = new TimeSlice();

  function beginNext(): void {
    const next = waiting.next();
    if (next.done) return;
    const [index, item] = next.value;
    const prepared = whenWorkerIsFree(() => prepare(item, stop.signal), stop.signal);
    // It may fail long before its turn, and that is no unhandled rejection.
    prepared.catch(() => {});
    begun.push({ item, index, prepared });
  }

  try {
    for (let count = 0; count < MAX_ITEMS_AHEAD; count++) beginNext();
    for (let turn = begun[0]; turn; turn = begun[0]) {
      yield turn;
      await Promise.allSettled([turn.prepared]);
      begun.shift();
      beginNext();
      await slice.yieldIfSpent();
    }
  } finally {
    stop.abort();
    await Promise.allSettled(begun.map(({ prepared }) => prepared));
  }
}
