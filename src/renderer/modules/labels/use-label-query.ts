import type { LabelWithCount } from "@shared/types";
import { useMemo, useState } from "react";
import { filterLabels, type LabelQuery } from "./rules";

const LAZY_BATCH = 50;

/** The rows to draw: the labels that match the query, a batch at a time. */
export function useLabelQuery(labels: LabelWithCount[]) {
  const [query, setQuery] = useState<LabelQuery>({ filter: "all", search: "", sort: "count-desc" });
  const [limit, setLimit] = useState(LAZY_BATCH);
  const matching = useMemo(() => filterLabels(labels, query), [labels, query]);
  const rows = matching.slice(0, limit);

  return {
    query,
    rows,
    remaining: matching.length - rows.length,
    showMore: () => setLimit(limit + LAZY_BATCH),
    changeQuery(change: Partial<LabelQuery>): void {
      setQuery((current) => ({ ...current, ...change }));
      setLimit(LAZY_BATCH);
    },
  };
}
