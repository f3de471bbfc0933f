import { useVisibleRows } from "@renderer/lib/pictures/use-visible-rows";
import { clsx } from "clsx";
import { type ReactNode, useRef } from "react";

const ROW_HEIGHT_PX = 24;

interface ShortListProps<Row> {
  label: string;
  rows: readonly Row[];
  /** Cut short where it does not fit, and shown whole under the pointer. */
  textOf: (row: Row) => string;
  /** Draws the line in place of its plain text. */
  children?: (row: Row) => ReactNode;
  className?: string;
}

/** Any number of single lines in a low box that scrolls. Only those in view are drawn. */
export function ShortList<Row>({ label, rows, textOf, children = textOf, className }: ShortListProps<Row>) {
  const list = useRef<HTMLUListElement>(null);
  const { first, end } = useVisibleRows(() => list.current, rows.length, ROW_HEIGHT_PX);

  return (
    <div
      className={clsx(
        "max-h-40 overflow-y-auto rounded-md border bg-sunken py-1 text-xs [overflow-anchor:none]",
        className,
      )}
    >
      <ul
        ref={list}
        aria-label={label}
        style={{ height: rows.length * ROW_HEIGHT_PX, paddingTop: first * ROW_HEIGHT_PX }}
      >
        {rows.slice(first, end).map((row, offset) => (
          <li key={first + offset} title={textOf(row)} className="h-6 truncate px-2.5 leading-6">
            {children(row)}
          </li>
        ))}
      </ul>
    </div>
  );
}
