import { useEffect, useRef, useState } from "react";

/** The open state of something that waits for the pointer to rest before it appears. */
export function useDelayedOpen() {
  const [open, setOpen] = useState(false);
  const timer = useRef<number>(undefined);
  useEffect(() => () => window.clearTimeout(timer.current), []);

  const setNow = (value: boolean) => {
    window.clearTimeout(timer.current);
    setOpen(value);
  };
  const openAfter = (delayMs: number) => {
    window.clearTimeout(timer.current);
    timer.current = window.setTimeout(() => setOpen(true), delayMs);
  };
  return { open, openAfter, openNow: () => setNow(true), close: () => setNow(false) };
}
