// The boards of one session, with their history and the selection. Every change of a board passes here.

import type { BoardItem } from "@shared/types";
import { useState } from "react";
import { createStore, useStore } from "zustand";
import { amend, type History, record, startHistory, travel } from "./history";

export type Boards = ReturnType<typeof useBoards>;
export type BoardActions = ReturnType<typeof createActions>;

interface BoardState {
  history: History;
  selected: ReadonlySet<string>;
}

export function useBoards(initialItems: BoardItem[]) {
  const [store] = useState(() => createBoardStore(initialItems));
  const [actions] = useState(() => createActions(store));
  const { history, selected } = useStore(store);
  const items = presentItems(history);

  return {
    items,
    selected,
    /** In board order. The toolbar shows the values of the first. */
    selectedItems: items.filter(({ id }) => selected.has(id)),
    canUndo: history.index > 0,
    canRedo: history.index < history.entries.length - 1,
    /** The same functions for the whole session. They act on the boards as they are when called. */
    actions,
  };
}

function createBoardStore(items: BoardItem[]) {
  return createStore<BoardState>(() => ({ history: startHistory(items), selected: new Set() }));
}

function presentItems({ entries, index }: History): BoardItem[] {
  return entries[index] ?? [];
}

function createActions({ getState, setState }: ReturnType<typeof createBoardStore>) {
  const items = () => presentItems(getState().history);
  const isSelected = ({ id }: BoardItem) => getState().selected.has(id);
  const selectWhere = (test: (item: BoardItem) => boolean) =>
    setState({
      selected: new Set(
        items()
          .filter(test)
          .map(({ id }) => id),
      ),
    });

  /** One undo step, or none if `change` gives every board back. Those keep their card undrawn. */
  function commit(change: (item: BoardItem) => BoardItem, label?: string): void {
    const before = items();
    const after = before.map((item) => change(item));
    if (after.every((item, index) => item === before[index])) return;
    setState({ history: record(getState().history, after, label) });
  }

  return {
    items,
    find: (id: string) => items().find((item) => item.id === id),
    commit,
    withSelected: (change: (item: BoardItem) => BoardItem, label: string) =>
      commit((item) => (isSelected(item) ? change(item) : item), label),
    updateItem: (id: string, patch: Partial<BoardItem>) =>
      commit((item) => (item.id === id ? { ...item, ...patch } : item)),
    amendHistory: (change: (item: BoardItem) => BoardItem) =>
      setState({ history: amend(getState().history, change) }),
    undo: () => setState({ history: travel(getState().history, -1) }),
    redo: () => setState({ history: travel(getState().history, 1) }),

    select: (id: string, additive: boolean) =>
      selectWhere((item) => (additive && isSelected(item)) !== (item.id === id)),
    selectAll: () => selectWhere(() => true),
    selectInvert: () => selectWhere((item) => !isSelected(item)),
    selectNone: () => selectWhere(() => false),
  };
}
