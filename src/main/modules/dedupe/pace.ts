// How the long loops of a run stay cancellable, and leave the thread to others.
import { TimeSlice } from "@main/lib/time-slice";
import { workAhead } from "@main/lib/work-ahead";
import type { FileMeta } from "./metadata";

export type OnProgress = (done: number, total: number, message: string) => void;

/** Makes the function that a computing loop awaits in each round. */
export function makePause(throwIfCancelled: () => void): () => Promise<void> {
  const slice = new TimeSlice();
  return () => {
    throwIfCancelled();
    return slice.yieldIfSpent();
  };
}

/** Hashes on all cores, but answers and reports in the order of the files. One that fails is left out. */
export async function hashFiles<Hash>(
  files: readonly FileMeta[],
  hashOf: (path: string) => Promise<Hash>,
  throwIfCancelled: () => void,
  onHashed?: (done: number, file: FileMeta) => void,
): Promise<{ meta: FileMeta; hash: Hash }[]> {
  const hashed: { meta: FileMeta; hash: Hash }[] = [];
  for await (const { item: meta, index, prepared } of workAhead(files, ({ path }) => hashOf(path))) {
    throwIfCancelled();
    const hash = await prepared.catch(() => null);
    if (hash !== null) hashed.push({ meta, hash });
    onHashed?.(index + 1, meta);
  }
  return hashed;
}
