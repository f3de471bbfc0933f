const CONTROLS = "button, a, input, select, textarea, label, summary, [role=menuitem], [data-repeats]";
const REPEATABLE = "input, summary, [aria-pressed], [aria-expanded], [data-repeats]";

/**
 * Keeps a double click from acting twice. Its second click is dropped where the first has put something else
 * under the pointer: the next question, the next row, a dialog's backdrop. On the same control it counts only
 * for fields, for switches, and for buttons marked `data-repeats`, such as steppers, pagers and undo.
 */
export function guardDoubleClicks(): void {
  let first: Element | null = null;

  // The browser counts quick clicks on one spot in `detail`, by the system's double-click time.
  function onPress(event: MouseEvent): void {
    if (event.detail < 2) first = controlOf(event);
    else if (controlOf(event) !== first) drop(event);
  }
  function onClick(event: MouseEvent): void {
    if (event.detail < 2) return;
    if (controlOf(event) !== first || !first?.matches(REPEATABLE)) drop(event);
  }

  window.addEventListener("mousedown", onPress, { capture: true });
  window.addEventListener("click", onClick, { capture: true });
}

function controlOf({ target }: MouseEvent): Element | null {
  if (!(target instanceof Element)) return null;
  const control = target.closest(CONTROLS) ?? target;
  return control instanceof HTMLLabelElement ? (control.control ?? control) : control;
}

function drop(event: MouseEvent): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
