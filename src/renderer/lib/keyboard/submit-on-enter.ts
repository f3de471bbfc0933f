import type { KeyboardEvent } from "react";

/** For `onKeyDown` around a form's fields. In a text area and on a button, Enter keeps its own meaning. */
export function submitOnEnter(submit: () => void) {
  return (event: KeyboardEvent): void => {
    const isInField =
      event.target instanceof Element && event.target.matches("input:not([type=color]), select");
    // While an input method is at work, Enter only accepts its text.
    if (event.key !== "Enter" || !isInField || event.nativeEvent.isComposing) return;
    event.preventDefault();
    // The Enter that opened the form may still be down.
    if (!event.repeat) submit();
  };
}
