/** Runs `work` when its turn has come, unless `signal` has been aborted by then. */
export type Limited = <Result>(work: () => Promise<Result>, signal?: AbortSignal) => Promise<Result>;

/** Makes a gate through which at most `limit` pieces of work run at a time, first come, first served. */
export function limitConcurrency(limit: number): Limited {
  const waiting: (() => void)[] = [];
  let running = 0;

  return async (work, signal) => {
    if (running < limit) running++;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      signal?.throwIfAborted();
      return await work();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else running--;
    }
  };
}
