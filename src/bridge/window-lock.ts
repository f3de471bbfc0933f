/** Makes a browser window behave as an application's window. */

import type { PixelSize } from "@shared/types";
import { isBrowserShortcut } from "./browser-shortcuts";

/** Nothing may replace the page, and nothing may open another one. */
export function lockNavigation(): void {
  navigation.addEventListener("navigate", (event) => {
    const staysOnPage =
      event.destination.sameDocument || event.navigationType === "reload" || event.downloadRequest !== null;
    if (!staysOnPage) event.preventDefault();
  });
  window.open = () => null;

  // Unhandled, a dropped file would be opened by the browser.
  cancel("dragover", () => true);
  cancel("drop", () => true);
  cancel("click", opensLinkElsewhere);
  cancel("auxclick", opensLinkElsewhere);
  cancel("contextmenu", ({ target }) => !isInside(target, "input, textarea, [contenteditable]"));
  cancel("keydown", (event) => isBrowserShortcut(event, navigator.platform.startsWith("Mac")));
}

export function keepMinimumSize({ width, height }: PixelSize): void {
  let timer: ReturnType<typeof setTimeout>;
  addEventListener("resize", () => {
    // Growing back while the user still drags would fight the mouse.
    clearTimeout(timer);
    timer = setTimeout(() => {
      // A smaller screen has the last word.
      const [least, lowest] = [Math.min(width, screen.availWidth), Math.min(height, screen.availHeight)];
      if (outerWidth < least || outerHeight < lowest) {
        resizeTo(Math.max(least, outerWidth), Math.max(lowest, outerHeight));
      }
    }, 200);
  });
}

/** On the window, after the page's own handlers, so that the page may still use the event. */
function cancel<Type extends keyof WindowEventMap>(
  type: Type,
  when: (event: WindowEventMap[Type]) => boolean,
) {
  addEventListener(type, (event) => {
    if (when(event)) event.preventDefault();
  });
}

function opensLinkElsewhere({ target, button, ctrlKey, metaKey, shiftKey }: MouseEvent): boolean {
  return (button !== 0 || ctrlKey || metaKey || shiftKey) && isInside(target, "a[href]");
}

function isInside(target: EventTarget | null, selector: string): boolean {
  return target instanceof Element && target.closest(selector) !== null;
}
