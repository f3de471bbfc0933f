import { ListPlaceholder } from "@renderer/components/ui";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure } from "@renderer/stores/toast-store";
import { clsx } from "clsx";
import { ChevronRight } from "lucide-react";
import { type ReactNode, useCallback, useState } from "react";

const BATCH_LIMIT = 20;

interface BatchSectionProps<Batch> {
  title: string;
  /** The hint in the header while the section is closed. */
  openHint: string;
  emptyText: string;
  /** Must not change between redraws. */
  load: (query: { limit: number }) => Promise<Batch[]>;
  /** An open list is read again when this changes. */
  revision: unknown;
  children: (batch: Batch) => ReactNode;
}

/** The latest batches, read each time the section is opened. */
export function BatchSection<Batch extends { batchId: string }>(props: BatchSectionProps<Batch>) {
  const { title, openHint, emptyText, load, revision, children } = props;
  const [isOpen, setOpen] = useState(false);
  const request = useCallback(
    async () => (isOpen ? load({ limit: BATCH_LIMIT }) : undefined),
    [isOpen, load],
  );
  const { data: batches, failed, reload } = useQuery(request, { revision, onError: toastFailure });

  return (
    <section aria-label={title} className="card">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex h-9 w-full items-center gap-1.5 rounded-lg px-3"
        onClick={() => setOpen(!isOpen)}
      >
        <ChevronRight
          className={clsx("size-3.5 text-gray-400 transition-transform", isOpen && "rotate-90")}
        />
        <span className="font-medium">{title}</span>
        <span className="ml-auto text-xs text-gray-500">{isOpen ? "收起" : openHint}</span>
      </button>
      {isOpen && !batches && (
        <ListPlaceholder state={failed ? "failed" : "loading"} title="" onRetry={reload} />
      )}
      {isOpen && batches?.length === 0 && <p className="border-t p-3 text-xs text-gray-500">{emptyText}</p>}
      <ul className="text-xs text-gray-400">
        {isOpen &&
          batches?.map((batch) => (
            <li key={batch.batchId} className="flex items-center gap-3 border-t px-3 py-2">
              {children(batch)}
            </li>
          ))}
      </ul>
    </section>
  );
}
