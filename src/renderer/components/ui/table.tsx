import { useVisibleRows } from "@renderer/lib/pictures/use-visible-rows";
import { clsx } from "clsx";
import { Fragment, type Key, type ReactNode, useRef } from "react";

export interface Column<Row> {
  /** Needed only where the header is no plain text. */
  key?: string;
  header: ReactNode;
  /** Columns without one share the remaining width. */
  widthPx?: number;
  align?: "right";
  /** A plain text is cut short where it does not fit, and shown whole under the pointer. */
  cell: (row: Row, index: number) => ReactNode;
}

interface TableProps<Row> {
  label: string;
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  rowKey: (row: Row, index: number) => Key;
  /** No cell may be higher: the rows out of view are only calculated. */
  rowHeightPx?: number;
  rowClassName?: (row: Row) => string | false | undefined;
  /** For the pointer; the keyboard needs a control in the row. */
  onRowClick?: (row: Row) => void;
  /** What unfolds under a row. Its height is not known, so such a table draws all its rows: give it one page. */
  detail?: (row: Row) => ReactNode;
  /** Shown in place of no rows. */
  empty?: ReactNode;
  /** With a limit of height the table scrolls under its header; without one the page does. */
  className?: string;
}

export function Table<Row>(props: TableProps<Row>) {
  const {
    label,
    columns,
    rows,
    rowKey,
    rowHeightPx = 36,
    rowClassName,
    onRowClick,
    detail,
    empty,
    className,
  } = props;
  const body = useRef<HTMLTableSectionElement>(null);
  const inView = useVisibleRows(() => body.current, rows.length, rowHeightPx, 4);
  const { first, end } = detail ? { first: 0, end: rows.length } : inView;
  const keyOf = ({ key, header }: Column<Row>) => key ?? String(header);

  return (
    <div className={clsx("card min-h-0 overflow-y-auto [overflow-anchor:none]", className)}>
      <table aria-label={label} className="w-full table-fixed border-separate border-spacing-0 text-xs">
        <thead className="sticky top-0 z-10 bg-gray-900 text-gray-400">
          <tr>
            {columns.map((column) => (
              <th
                key={keyOf(column)}
                style={{ width: column.widthPx }}
                className={clsx("h-8 border-b font-medium whitespace-nowrap", cellClass(column))}
              >
                {column.header}
              </th>
            ))}
          </tr>
        </thead>
        <tbody ref={body}>
          <Spacer heightPx={first * rowHeightPx} />
          {rows.slice(first, end).map((row, offset) => (
            <Fragment key={rowKey(row, first + offset)}>
              <tr
                onClick={onRowClick && (() => onRowClick(row))}
                style={{ height: rowHeightPx }}
                className={clsx("group/row hover:bg-hover", rowClassName?.(row))}
              >
                {columns.map((column) => (
                  <Cell key={keyOf(column)} className={cellClass(column)}>
                    {column.cell(row, first + offset)}
                  </Cell>
                ))}
              </tr>
              <DetailRow columnCount={columns.length}>{detail?.(row)}</DetailRow>
            </Fragment>
          ))}
          <Spacer heightPx={(rows.length - end) * rowHeightPx} />
        </tbody>
      </table>
      {rows.length === 0 && empty && <div className="px-6 py-10 text-center text-gray-500">{empty}</div>}
    </div>
  );
}

function cellClass({ align }: { align?: "right" }): string {
  return clsx("px-2 first:pl-3 last:pr-3", align === "right" ? "text-right tabular-nums" : "text-left");
}

function Cell({ className, children }: { className: string; children: ReactNode }) {
  return (
    <td
      title={typeof children === "string" ? children : undefined}
      className={clsx("truncate border-b py-0 group-last/row:border-b-0", className)}
    >
      {children}
    </td>
  );
}

function DetailRow({ columnCount, children }: { columnCount: number; children: ReactNode }) {
  if (!children) return null;
  return (
    <tr>
      <td colSpan={columnCount} className="border-b bg-sunken p-3">
        {children}
      </td>
    </tr>
  );
}

function Spacer({ heightPx }: { heightPx: number }) {
  return heightPx > 0 && <tr style={{ height: heightPx }} />;
}
