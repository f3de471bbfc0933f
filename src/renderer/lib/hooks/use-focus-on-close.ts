import { useEffect, useRef } from "react";

/** When an editor closes and takes the focus with it, the element that holds this ref gets the keyboard. */
export function useFocusOnClose<Target extends HTMLElement>(isOpen: boolean) {
  const target = useRef<Target>(null);
  const wasOpen = useRef(isOpen);

  useEffect(() => {
    const isFocusLost = wasOpen.current && !isOpen && document.activeElement === document.body;
    if (isFocusLost) target.current?.focus({ preventScroll: true });
    wasOpen.current = isOpen;
  }, [isOpen]);

  return target;
}
