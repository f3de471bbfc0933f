import type { MouseEvent } from "react";

/** For `onClick` of a control that takes the arrow keys: after a choice with the mouse they are the page's again. */
export function giveKeysBack({ detail, currentTarget: control }: MouseEvent<HTMLElement>): void {
  // A click that a key has made counts no presses.
  if (detail > 0 && !submitsOnEnter(control)) control.blur();
}

/**
 * Such a field keeps the focus, or Enter would no longer reach the form or the dialog. A layer over the full
 * window is no such dialog: it has no backdrop, and lists that scroll.
 */
export function submitsOnEnter(control: Element): boolean {
  return control.matches(":is(form, [data-backdrop] + [role=dialog]) :is(input, select)");
}
