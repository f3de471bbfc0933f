import { AsyncLocalStorage } from "node:async_hooks";

const running = new AsyncLocalStorage<AbortSignal>();

export function runWithSignal<Result>(signal: AbortSignal, work: () => Promise<Result>): Promise<Result> {
  return running.run(signal, work);
}

/**
 * Aborted when the task is cancelled in whose course this is called, with the task's own error as its reason;
 * undefined outside a task. For what waits on a network, far below any task.
 */
export function taskSignal(): AbortSignal | undefined {
  return running.getStore();
}
