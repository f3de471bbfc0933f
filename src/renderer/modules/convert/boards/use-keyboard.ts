import { type Shortcuts, useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { type BoardLayout, CROP_RATIO } from "../card/geometry";
import type { BoardActions, Boards } from "./use-boards";

export function useConvertKeyboard({ selected, actions }: Boards, { side, target }: BoardLayout): void {
  // About one pixel on the screen.
  const stepPx = Math.max(target.width, target.height) / (side * CROP_RATIO);

  const nudge = (dx: number, dy: number) => (event: KeyboardEvent) => {
    // Without a selection the arrows scroll.
    if (selected.size === 0) return false;
    const distance = stepPx * (event.shiftKey ? 10 : 1);
    actions.withSelected(
      (item) => ({ ...item, offsetX: item.offsetX + dx * distance, offsetY: item.offsetY + dy * distance }),
      "nudge",
    );
  };

  useShortcuts({
    ...commandKeys(actions),
    Escape: actions.selectNone,
    // No key removes a board.
    Delete: actions.selectNone,
    Backspace: actions.selectNone,
    ArrowLeft: nudge(-1, 0),
    ArrowRight: nudge(1, 0),
    ArrowUp: nudge(0, -1),
    ArrowDown: nudge(0, 1),
  });
}

/** A panel above the boards has these too, and the other keys to itself. */
export function commandKeys({ undo, redo, selectAll }: BoardActions): Shortcuts {
  return { "mod+z": undo, "mod+shift+z": redo, "mod+a": selectAll };
}
