import { useVirtualizer } from "@tanstack/react-virtual";
import { type CSSProperties, useCallback, useLayoutEffect, useRef, useState } from "react";

interface GridLayout {
  count: number;
  minColumnPx: number;
  gapPx: number;
  /** How much higher a cell is than wide. */
  extraHeightPx: number;
}

/**
 * As many equal columns as fit, of which only the rows in view are drawn. `scroller` goes on an element
 * that scrolls, `gridStyle` on its only child, and that holds the items from `start` up to `end`.
 */
export function useVirtualGrid({ count, minColumnPx, gapPx, extraHeightPx }: GridLayout) {
  const scroller = useRef<HTMLDivElement>(null);
  const [widthPx, setWidthPx] = useState(minColumnPx);
  useLayoutEffect(() => watchWidth(scroller.current, setWidthPx), []);

  const columns = Math.max(1, Math.floor((widthPx + gapPx) / (minColumnPx + gapPx)));
  const rowPx = Math.round((widthPx + gapPx) / columns - gapPx + extraHeightPx);
  const rowCount = Math.ceil(count / columns);
  const rows = useVirtualizer({
    count: rowCount,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowPx,
    // New keys make the virtualizer ask for the height again. Its `measure` would too, but with a second
    // redraw each time, which React takes for an endless loop while the window's edge is being dragged.
    getItemKey: useCallback((row: number) => `${rowPx}:${row}`, [rowPx]),
    gap: gapPx,
    overscan: 1,
  });

  // When the width changes, the same items should stay in view.
  const scrollPerItemPx = (rowPx + gapPx) / columns;
  const lastScrollPerItemPx = useRef(scrollPerItemPx);
  useLayoutEffect(() => {
    const itemsAbove = (rows.scrollOffset ?? 0) / lastScrollPerItemPx.current;
    lastScrollPerItemPx.current = scrollPerItemPx;
    scroller.current?.scrollTo({ top: itemsAbove * scrollPerItemPx });
  }, [rows, scrollPerItemPx]);

  const drawn = rows.getVirtualItems();
  const start = (drawn[0]?.index ?? 0) * columns;
  const gridStyle: CSSProperties = {
    display: "grid",
    gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
    gridAutoRows: rowPx,
    gap: gapPx,
    height: Math.max(0, rowCount * (rowPx + gapPx) - gapPx),
    paddingTop: drawn[0]?.start,
    // The browser would otherwise move the scroll position to follow the rows that come and go.
    overflowAnchor: "none",
  };
  return { scroller, gridStyle, columns, start, end: Math.min(count, start + drawn.length * columns) };
}

function watchWidth(element: HTMLElement | null, onWidth: (widthPx: number) => void) {
  if (!element) return;
  // A page that is kept alive but hidden has no width; its layout should be unchanged when it returns.
  const report = () => element.clientWidth > 0 && onWidth(element.clientWidth);
  const observer = new ResizeObserver(report);
  observer.observe(element);
  report();
  return () => observer.disconnect();
}
