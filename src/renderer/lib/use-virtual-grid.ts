import { useVirtualizer } from "@tanstack/react-virtual";
import { type CSSProperties, useLayoutEffect, useRef, useState } from "react";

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
  const rows = useVirtualizer({
    count: Math.ceil(count / columns),
    getScrollElement: () => scroller.current,
    estimateSize: () => rowPx,
    gap: gapPx,
    overscan: 1,
  });
  // The virtualizer keeps the old height of the rows until it is told.
  useLayoutEffect(() => rows.measure(), [rows, rowPx]);

  const drawn = rows.getVirtualItems();
  const start = (drawn[0]?.index ?? 0) * columns;
  const gridStyle: CSSProperties = {
    display: "grid",
    gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
    gridAutoRows: rowPx,
    gap: gapPx,
    height: rows.getTotalSize(),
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
