import { setImmediate } from "node:timers/promises";

const SLICE_MS = 12;
const STRETCH_LENGTH = 128 * 1024;

/** Lets waiting requests, timers and finished I/O have their turn. A bare `await` does not. */
export function yieldToEventLoop(): Promise<void> {
  return setImmediate();
}

/** Keeps a long loop from holding the main thread: call `await slice.yieldIfSpent()` in each round. */
export class TimeSlice {
  private endsAt = performance.now() + SLICE_MS;

  get isSpent(): boolean {
    return performance.now() >= this.endsAt;
  }

  async yieldIfSpent(): Promise<void> {
    if (!this.isSpent) return;
    await yieldToEventLoop();
    this.endsAt = performance.now() + SLICE_MS;
  }
}

/** A long synchronous loop, run in slices. Other requests run in between, so no transaction may span it. */
export async function forEachInSlices<T>(
  items: Iterable<T>,
  visit: (item: T, index: number) => void,
): Promise<void> {
  const slice = new TimeSlice();
  let index = 0;
  for (const item of items) {
    visit(item, index++);
    if (slice.isSpent) await slice.yieldIfSpent();
  }
}

/** `Array.from` for an iterable that works to produce its items, such as rows read page by page. */
export async function collectInSlices<T>(items: Iterable<T>): Promise<T[]> {
  const collected: T[] = [];
  await forEachInSlices(items, (item) => collected.push(item));
  return collected;
}

/** For a loop over millions of pixels, where a call for each would cost more than the work. */
export async function forEachStretch(
  length: number,
  visit: (start: number, end: number) => void,
): Promise<void> {
  const slice = new TimeSlice();
  for (let start = 0; start < length; start += STRETCH_LENGTH) {
    visit(start, Math.min(length, start + STRETCH_LENGTH));
    await slice.yieldIfSpent();
  }
}
