import { DragOverlay } from "@renderer/components/intake";
import { PageTitle, TopBar } from "@renderer/components/top-bar";
import { useFileDrop } from "@renderer/lib/intake/use-file-drop";
import type { ReactNode } from "react";

interface ToolPageProps {
  title: string;
  note?: string;
  /** At the right of the top bar: the source's `PathChip` and the `ClearButton`. */
  actions?: ReactNode;
  /** Shown while files are dragged over the page; null shows nothing, and the drop still arrives. */
  dropMessage: string | null;
  onDrop: (files: File[]) => unknown;
  /** A `PinnedBar`, usually after the `TaskProgressStrip`. */
  bar?: ReactNode;
  /** The `SourceList` and any `ResultPanel`; they scroll together. */
  children: ReactNode;
}

/** The frame of a page that takes in pictures and runs a task over them. */
export function ToolPage({ title, note, actions, dropMessage, onDrop, bar, children }: ToolPageProps) {
  const { isDragOver, dropProps } = useFileDrop(onDrop);
  const heading = (
    <>
      <PageTitle>{title}</PageTitle>
      {note && (
        <p title={note} className="truncate text-xs text-gray-500">
          {note}
        </p>
      )}
    </>
  );

  return (
    <div className="flex h-full flex-col" {...dropProps}>
      <TopBar left={heading} right={actions} />
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-6 py-4 [scrollbar-gutter:stable] *:shrink-0">
        {children}
      </div>
      {bar}
      {isDragOver && dropMessage !== null && <DragOverlay message={dropMessage} />}
    </div>
  );
}
