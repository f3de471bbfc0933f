import { useEffect, useRef, useState } from "react";

/** Whether the element that holds the ref is in view, or would be after so much scrolling. */
export function useNearView<Target extends Element = HTMLDivElement>(marginPx = 400) {
  const ref = useRef<Target>(null);
  const [isNear, setNear] = useState(false);

  useEffect(() => {
    // `rootMargin` would enlarge only the window, not the area inside it that scrolls.
    const observer = new IntersectionObserver((entries) => setNear(entries.at(-1)?.isIntersecting ?? false), {
      scrollMargin: `${marginPx}px`,
    });
    if (ref.current) observer.observe(ref.current);
    return () => observer.disconnect();
  }, [marginPx]);

  return { ref, isNear };
}
