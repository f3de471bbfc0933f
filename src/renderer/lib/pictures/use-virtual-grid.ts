import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { useVisibleRows } from "./use-visible-rows";

/** Where the user stands in a grid. */
export interface GridPlace {
  itemsAbove: number;
}

interface GridLayout {
  count: number;
  /** As many columns as fit at this width, unless `columns` says how many. */
  minColumnPx?: number;
  /** A number, or a rule that gives one for the grid's width. */
  columns?: number | ((widthPx: number) => number);
  gapPx: number;
  /** How much higher a cell is than wide, unless `rowHeightPx` says how high. */
  extraHeightPx?: number;
  /** A number, or a rule that gives one for a cell's width. */
  rowHeightPx?: number | ((cellWidthPx: number) => number);
  /** Rows drawn before and after those in view. */
  overscan?: number;
  /** One that outlives the grid brings the next one to the same items; another one moves the grid. */
  place?: GridPlace;
}

/**
 * Equal columns of which only the rows in view are drawn. `scroller` goes on an element that scrolls, or lies
 * in one that does; `gridStyle` on its first child, and that holds the items from `start` up to `end`.
 */
export function useVirtualGrid(layout: GridLayout) {
  const { count, minColumnPx = 140, gapPx, extraHeightPx = 0, rowHeightPx, overscan } = layout;
  const scroller = useRef<HTMLDivElement>(null);
  const [ownPlace] = useState<GridPlace>({ itemsAbove: 0 });
  const [widthPx, setWidthPx] = useState(minColumnPx);
  useLayoutEffect(() => watchWidth(scroller.current?.firstElementChild, setWidthPx), []);

  const fitting = Math.floor((widthPx + gapPx) / (minColumnPx + gapPx));
  const columns = Math.max(1, resolve(layout.columns, widthPx) ?? fitting);
  const cellWidthPx = (widthPx + gapPx) / columns - gapPx;
  const rowPx = Math.round(resolve(rowHeightPx, cellWidthPx) ?? cellWidthPx + extraHeightPx);
  const pitchPx = rowPx + gapPx;
  const rowCount = Math.ceil(count / columns);

  useSameItemsInView(scroller, pitchPx / columns, layout.place ?? ownPlace);
  const rows = useVisibleRows(() => scroller.current?.firstElementChild, rowCount, pitchPx, overscan);

  const gridStyle: CSSProperties = {
    display: "grid",
    gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
    gridAutoRows: rowPx,
    gap: gapPx,
    height: Math.max(0, rowCount * pitchPx - gapPx),
    paddingTop: Math.max(0, Math.min(rows.first, rowCount - 1)) * pitchPx,
    // The browser would otherwise move the scroll position to follow the rows that come and go.
    overflowAnchor: "none",
  };
  const [start, end] = [rows.first * columns, Math.min(count, rows.end * columns)];
  return { scroller, gridStyle, columns, cellWidthPx, pitchPx, start, end };
}

function resolve(rule: GridLayout["columns"], widthPx: number): number | undefined {
  return typeof rule === "function" ? rule(widthPx) : rule;
}

export function watchWidth(element: Element | null | undefined, onWidth: (widthPx: number) => void) {
  if (!element) return;
  // A page that is kept alive but hidden has no width; its layout should be unchanged when it returns.
  const report = () => element.clientWidth > 0 && onWidth(element.clientWidth);
  const observer = new ResizeObserver(report);
  observer.observe(element);
  report();
  return () => observer.disconnect();
}

/** A change of the width changes the rows, and would otherwise lose the user's place. */
function useSameItemsInView(
  scroller: RefObject<HTMLElement | null>,
  scrollPerItemPx: number,
  place: GridPlace,
): void {
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    element.scrollTop = place.itemsAbove * scrollPerItemPx;
    const remember = () => {
      place.itemsAbove = element.scrollTop / scrollPerItemPx;
    };
    element.addEventListener("scroll", remember, { passive: true });
    return () => element.removeEventListener("scroll", remember);
  }, [scroller, scrollPerItemPx, place]);
}
