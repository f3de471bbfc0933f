import { Button } from "@renderer/components/ui";
import { useEffect, useRef } from "react";

const LOOKAHEAD = "600px";

/** Asks for more rows when it is pressed, and by itself shortly before it is scrolled into view. */
export function ShowMore({ remaining, onShowMore }: { remaining: number; onShowMore: () => void }) {
  const button = useRef<HTMLButtonElement>(null);

  useEffect(() => {
    // `rootMargin` would enlarge only the window, not the area inside it that scrolls.
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && onShowMore(),
      { scrollMargin: LOOKAHEAD },
    );
    if (button.current) observer.observe(button.current);
    return () => observer.disconnect();
  }, [onShowMore]);

  return (
    <Button ref={button} variant="ghost" onClick={onShowMore}>
      显示更多（还有 {remaining} 个）
    </Button>
  );
}
