import { useLatest } from "@renderer/lib/hooks/use-latest";
import { useCallback, useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";

/**
 * Of `count` equal rows that begin at the top of `getList()`, those from `first` up to `end` are in the
 * window or within `overscan` rows of it. It does not matter which element around the list scrolls.
 */
export function useVisibleRows(
  getList: () => Element | null | undefined,
  count: number,
  pitchPx: number,
  overscan = 1,
) {
  const [view, setView] = useState({ topRow: 0, heightPx: window.innerHeight });
  const latest = useLatest({ getList, pitchPx });

  const measure = useCallback(() => {
    const box = latest.current.getList()?.getBoundingClientRect();
    // A kept page that is hidden has no size; it should be unchanged when it returns.
    if (!box?.width) return;
    const topRow = Math.floor(-box.top / latest.current.pitchPx);
    const heightPx = window.innerHeight;
    setView((shown) =>
      shown.topRow === topRow && shown.heightPx === heightPx ? shown : { topRow, heightPx },
    );
  }, [latest]);

  useLayoutEffect(() => watchPlace(latest.current.getList(), measure), [latest, measure]);
  // These two move the rows without any scrolling
  useLayoutEffect(measure, [measure, count, pitchPx]);

  const clamp = (row: number) => Math.max(0, Math.min(count, row));
  const rowsInView = Math.ceil(view.heightPx / pitchPx) + 1;
  return { first: clamp(view.topRow - overscan), end: clamp(view.topRow + rowsInView + overscan) };
}

/** Scrolls no further than it must to show the whole row, of a list that begins at the top of the scroller. */
export function revealRow(scroller: Element, row: number, pitchPx: number): void {
  const [top, bottom] = [row * pitchPx, (row + 1) * pitchPx];
  scroller.scrollTop = Math.min(top, Math.max(scroller.scrollTop, bottom - scroller.clientHeight));
}

/** An element moves when something around it scrolls, or changes its size. */
function watchPlace(list: Element | null | undefined, onMove: () => void): () => void {
  // Drawn in the same frame, so that quick scrolling shows no empty band.
  const onScroll = ({ target }: Event) =>
    list && target instanceof Node && target.contains(list) && flushSync(onMove);
  window.addEventListener("scroll", onScroll, { capture: true, passive: true });
  const observer = new ResizeObserver(onMove);
  for (let around = list; around; around = around.parentElement) observer.observe(around);

  return () => {
    window.removeEventListener("scroll", onScroll, { capture: true });
    observer.disconnect();
  };
}
