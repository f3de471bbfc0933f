import { type Shortcuts, unlessHeld, useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import type { MouseEvent } from "react";
import { review } from "../store/review-store";
import { enterFullscreen, useReviewNavigation } from "./use-review-navigation";

/** They act on every screen of a review. */
export const HISTORY_KEYS: Shortcuts = {
  "mod+z": () => review().undo(),
  "mod+shift+z": () => review().redo(),
  "mod+y": () => review().redo(),
};

/** The keys of the list of groups. Without any group in it, the arrows scroll the page as usual. */
export function useReviewKeyboard(enabled: boolean): void {
  const { filtered, currentGroup, goPrev, goNext } = useReviewNavigation();
  const open = () => currentGroup && enterFullscreen(currentGroup.id);
  const keepAll = unlessHeld(() => currentGroup && review().keepAll(currentGroup.id));

  useShortcuts(HISTORY_KEYS, { enabled });
  useShortcuts(
    {
      ArrowLeft: goPrev,
      ArrowUp: goPrev,
      ArrowRight: goNext,
      ArrowDown: goNext,
      Enter: unlessOnButton(open),
      f: open,
      "mod+f": open,
      a: keepAll,
      "mod+a": keepAll,
    },
    { enabled: enabled && filtered.length > 0 },
  );
}

/**
 * For Enter: whoever has reached a button with Tab means that button, but not the one in the sidebar that opened
 * this page and has kept the focus. Held down, Enter acts once: the one that opened a screen would go on and
 * decide what nobody has seen.
 */
export function unlessOnButton(action: () => void) {
  return ({ target, repeat }: KeyboardEvent) => {
    const isMeant = target instanceof HTMLButtonElement && !target.matches("[aria-current=page]");
    return repeat || (!isMeant && action());
  };
}

/** For `onMouseDown` around a review: a clicked control does not take the focus, and with it the keys. */
export function keepKeysAfterClick(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest("button, input")) event.preventDefault();
}
