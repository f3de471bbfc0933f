import "./held-log";
import { performance } from "node:perf_hooks";
import { setImmediate as nextTurn } from "node:timers/promises";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";

export function heading(title: string): void {
  process.stdout.write(`\n${title}\n`);
}

/** Prints one line of figures. */
export function report(what: string, figure: string, aim = ""): void {
  process.stdout.write(`  ${what.padEnd(62)}${figure.padStart(14)}${aim && `   (${aim})`}\n`);
}

export interface Measurement<T> {
  result: T;
  totalMs: number;
  /** The longest time in which the thread could have answered nothing else. */
  longestBlockMs: number;
}

export async function measure<T>(work: () => T | Promise<T>): Promise<Measurement<T>> {
  await nextTurn();
  const start = performance.now();
  let lastTurn = start;
  let longestBlockMs = 0;
  const noteTurn = () => {
    const now = performance.now();
    longestBlockMs = Math.max(longestBlockMs, now - lastTurn);
    lastTurn = now;
  };

  const timer = setInterval(noteTurn, 1);
  try {
    const result = await work();
    noteTurn();
    return { result, totalMs: lastTurn - start, longestBlockMs };
  } finally {
    clearInterval(timer);
  }
}

/** Prints the median time of several runs of something short. */
export async function reportTime(what: string, work: () => unknown, aimMs?: number, runs = 5): Promise<void> {
  const times: number[] = [];
  for (let run = 0; run < runs; run++) times.push((await measure(work)).totalMs);
  const median = times.sort((a, b) => a - b)[Math.floor(runs / 2)]!;
  report(what, formatMs(median), aimMs ? `aim: under ${aimMs} ms` : "");
}

/** Prints how long one run of something long took, and how long it blocked the thread at most. */
export async function reportLongRun<T>(what: string, work: () => T | Promise<T>): Promise<T> {
  const { result, totalMs, longestBlockMs } = await measure(work);
  report(what, formatMs(totalMs));
  report("  longest block of the main thread", formatMs(longestBlockMs), "aim: under 50 ms");
  return result;
}

/** Freeing what a large set-up has left takes seconds, which would be blamed on whatever is measured next. */
export function collectGarbage(): void {
  setFlagsFromString("--expose-gc");
  // The second collection waits until the buffers that the first has found are freed.
  runInNewContext("gc(); gc()");
}

export function formatMs(ms: number): string {
  return ms < 2000 ? `${ms.toFixed(ms < 10 ? 1 : 0)} ms` : `${(ms / 1000).toFixed(1)} s`;
}
