import { useLayoutEffect, useRef } from "react";

/** For code that outlives the redraw that started it, and must then see the present value. */
export function useLatest<T>(value: T): { readonly current: T } {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
