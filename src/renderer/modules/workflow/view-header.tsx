/*
 * Lays out a view's title and buttons in one row, where a long title is truncated to leave the
 * buttons their room.
 */
import type { ReactNode } from "react";

/** The children are the view's buttons. */
export function ViewHeader({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <div className="flex min-h-8 items-center gap-2">
      <h2 className="min-w-0 flex-1 truncate text-base font-semibold">{title}</h2>
      {children}
    </div>
  );
}
