import { PreviewGrid, SkippedInfoTag } from "@renderer/components/intake";
import type { PreviewItem, SkippedInfo } from "@renderer/lib/intake/intake";
import type { ReactNode } from "react";

interface SourceListProps {
  /** Such as "待处理 12 张". */
  heading: string;
  items: PreviewItem[];
  skipped: SkippedInfo | null;
  onRemove?: (path: string) => void;
  /** The `EmptyState`. */
  empty: ReactNode;
}

export function SourceList({ heading, items, skipped, onRemove, empty }: SourceListProps) {
  if (items.length === 0) return <div className="-m-4 grid grow">{empty}</div>;
  return (
    <section aria-label={heading}>
      <h2 className="mb-3 font-medium">
        {heading}
        {skipped && <SkippedInfoTag info={skipped} />}
      </h2>
      <PreviewGrid items={items} onRemove={onRemove} scrolls={false} />
    </section>
  );
}
