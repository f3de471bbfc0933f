/*
 * Renders one row per label and hands every row the same shared props, open editors included. The
 * list itself can take the focus, though not by Tab, for when the row that had it is gone.
 */
import { useFocusOnClose } from "@renderer/lib/hooks/use-focus-on-close";
import type { LabelWithCount } from "@shared/types";
import { LabelRow } from "./label-row";
import type { LabelRowProps } from "./row-props";

export function LabelList({ rows, ...shared }: { rows: LabelWithCount[] } & Omit<LabelRowProps, "label">) {
  const { openOn } = shared.editors;
  // A merged or deleted label takes its buttons with it.
  const list = useFocusOnClose<HTMLUListElement>(openOn.merge !== undefined || openOn.delete !== undefined);

  return (
    <ul ref={list} aria-label="标签" tabIndex={-1} className="card divide-y overflow-hidden outline-none">
      {rows.map((label) => (
        <LabelRow key={label.id} label={label} {...shared} />
      ))}
    </ul>
  );
}
