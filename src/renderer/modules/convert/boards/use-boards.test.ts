/*
 * Runs sequences of changes through the real hook and checks which of them merge into one undo
 * step. Each change adds 1 to the offset of the selected board, so the offsets seen while undoing
 * reveal where the steps lie.
 */
import { testBoard } from "@kit/boards";
import { act, renderHook } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import { useBoards } from "./use-boards";

/** A label (or "gesture", or "undo") and the time since the step before. */
type Step = [action: string, afterMs: number];

// Time counts from the previous change, not the first: three nudges 300 ms apart span 600 ms and
// still merge, giving 3, then 0. A gap of exactly 400 ms no longer merges.
it.each<[string, Step[], number[]]>([
  [
    "a steady run of one kind is one step",
    [
      ["nudge", 0],
      ["nudge", 300],
      ["nudge", 300],
    ],
    [3, 0],
  ],
  [
    "a pause ends the run",
    [
      ["rotate", 0],
      ["rotate", 400],
    ],
    [2, 1, 0],
  ],
  [
    "so does another kind",
    [
      ["rotate", 0],
      ["flip-h", 10],
    ],
    [2, 1, 0],
  ],
  [
    "gestures never merge",
    [
      ["gesture", 0],
      ["gesture", 10],
    ],
    [2, 1, 0],
  ],
  [
    "nothing merges into what undo went back to",
    [
      ["nudge", 0],
      ["undo", 10],
      ["nudge", 10],
    ],
    [1, 0],
  ],
])("%s", (_, steps, offsetsWhileUndoing) => {
  // The fake clock also drives `Date.now`, from which the history takes its times.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const untouched = testBoard({ id: "b" });
  const { result } = renderHook(() => useBoards([testBoard(), untouched]));
  const { actions } = result.current;
  const offset = () => result.current.items[0]!.offsetX;

  act(() => actions.select("a", false));
  for (const [action, afterMs] of steps) {
    vi.advanceTimersByTime(afterMs);
    act(() => {
      if (action === "undo") actions.undo();
      else if (action === "gesture") actions.updateItem("a", { offsetX: offset() + 1 });
      else actions.withSelected((item) => ({ ...item, offsetX: item.offsetX + 1 }), action);
    });
  }
  expect(result.current.canRedo).toBe(false);

  const seen = [offset()];
  // One `act` per undo lets the hook render, so that `canUndo` is fresh for the next check.
  while (result.current.canUndo) {
    act(actions.undo);
    seen.push(offset());
  }
  expect(seen).toEqual(offsetsWhileUndoing);
  while (result.current.canRedo) act(actions.redo);
  expect(offset()).toBe(seen[0]);
  // Its card is not drawn again.
  expect(result.current.items[1]).toBe(untouched);
});
