import { clsx } from "clsx";
import { type ComponentProps, useEffect, useId, useRef } from "react";
import { create } from "zustand";

/** How far each pinned thing reaches up from the window's lower edge; 0 while its page is hidden. */
const useReaches = create<Record<string, number>>(() => ({}));

/** The foot of a page that is laid out as a column; it holds the page's main button. */
export function PinnedBar({ className, ...props }: ComponentProps<"footer">) {
  const ref = useKeepToastsAbove();
  return <footer ref={ref} className={clsx("shrink-0 border-t bg-raised px-6 py-3", className)} {...props} />;
}

/** Error toasts stay until they are dismissed, so they must not lie on the element that holds this ref. */
export function useKeepToastsAbove<Target extends HTMLElement = HTMLElement>() {
  const ref = useRef<Target>(null);
  const id = useId();

  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    const observer = new ResizeObserver(() => {
      const { top, height } = element.getBoundingClientRect();
      useReaches.setState({ [id]: height > 0 ? window.innerHeight - top : 0 });
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      useReaches.setState(({ [id]: _own, ...others }) => others, true);
    };
  }, [id]);

  return ref;
}

export function useToastLiftPx(): number {
  return useReaches((reaches) => Math.max(0, ...Object.values(reaches)));
}
