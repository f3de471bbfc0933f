import type { BoardItem } from "@shared/types";

/** Changes with one label that follow each other faster than this are one step: a slider, a held key. */
const MERGE_WITHIN_MS = 400;

export interface History {
  /** Boards are never changed in place, so the entries share those that a step left alone. */
  entries: BoardItem[][];
  index: number;
  /** The change with which the next one may merge. */
  last?: { label: string; atMs: number };
}

export function startHistory(items: BoardItem[]): History {
  return { entries: [items], index: 0 };
}

/** Drops what redo could have reached. A change without a label is always a step of its own. */
export function record({ entries, index, last }: History, items: BoardItem[], label?: string): History {
  const atMs = Date.now();
  const merges = last !== undefined && last.label === label && atMs - last.atMs < MERGE_WITHIN_MS;
  const kept = entries.slice(0, merges ? index : index + 1);
  return { entries: [...kept, items], index: kept.length, last: label ? { label, atMs } : undefined };
}

/** Undo or redo. Nothing merges across it, or the next change would replace the entry that it led to. */
export function travel(history: History, steps: 1 | -1): History {
  const index = history.index + steps;
  return history.entries[index] ? { entries: history.entries, index } : history;
}

/** Changes the boards in every entry, for what no undo may bring back. Steps that did only that fall away. */
export function amend({ entries, index }: History, change: (item: BoardItem) => BoardItem): History {
  const amended = entries.map((items) => items.map(change));
  const isStep = (items: BoardItem[], at: number) => !isSame(items, amended[at - 1]);
  return { entries: amended.filter(isStep), index: amended.slice(0, index + 1).filter(isStep).length - 1 };
}

function isSame(items: BoardItem[], others?: BoardItem[]): boolean {
  return items.every(
    (item, at) => item === others?.[at] || JSON.stringify(item) === JSON.stringify(others?.[at]),
  );
}
