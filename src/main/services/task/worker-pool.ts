/**
 * Runs `work` on at most `limit` items at a time and gives the results in the order of `items`.
 *
 * `onError` supplies the result of a failed item. Without it, or when it throws (as it should for a
 * `TaskCancelledError`), no further item is handed out and the pool fails with the first failure. It does so
 * only after the items in flight have ended, so that none of them runs on beside the lane's next task.
 */
export async function runWorkerPool<Item, Result>(
  limit: number,
  items: readonly Item[],
  work: (item: Item, index: number) => Promise<Result>,
  onError: (item: Item, index: number, error: unknown) => Result = rethrow,
): Promise<Result[]> {
  const results = new Array<Result>(items.length);
  const failures: unknown[] = [];
  const queue = items.entries();

  async function runWorker(): Promise<void> {
    for (const [index, item] of queue) {
      if (failures.length > 0) return;
      try {
        results[index] = await work(item, index);
      } catch (error) {
        recover(item, index, error);
      }
    }
  }

  function recover(item: Item, index: number, error: unknown): void {
    try {
      results[index] = onError(item, index, error);
    } catch (failure) {
      failures.push(failure);
    }
  }

  const workerCount = Math.max(1, Math.min(limit, items.length));
  await Promise.all(Array.from({ length: workerCount }, runWorker));
  if (failures.length > 0) throw failures[0];
  return results;
}

function rethrow(_item: unknown, _index: number, error: unknown): never {
  throw error;
}
