/*
 * Sorts the items, filters the sorted list and slices out one page, each step memoized on the one
 * before, so turning a page neither sorts nor filters again.
 */
import type { InfringementResultItem } from "@shared/types";
import { useMemo, useState } from "react";
import { type Filters, filterResults, NO_FILTERS, sortResults } from "./rules";

const PAGE_SIZE = 50;

export type ResultList = ReturnType<typeof useResultList>;

/** The results sorted, filtered and cut into pages. */
export function useResultList(items: InfringementResultItem[]) {
  const [filters, setFilters] = useState(NO_FILTERS);
  const [wantedPage, setPage] = useState(1);
  const sorted = useMemo(() => sortResults(items), [items]);
  const filtered = useMemo(() => filterResults(sorted, filters), [sorted, filters]);

  const pageCount = Math.max(1, Math.ceil(filtered.length / PAGE_SIZE));
  // A shorter list can leave the wanted page past the end: 120 matches make 3 pages, 40 make 1.
  // The state is corrected during the render, and `page` is clamped for this same pass.
  if (wantedPage > pageCount) setPage(pageCount);
  const page = Math.min(wantedPage, pageCount);
  const pageItems = useMemo(() => filtered.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE), [filtered, page]);

  function changeFilters(change: Partial<Filters>): void {
    setFilters((current) => ({ ...current, ...change }));
    setPage(1);
  }

  return { sorted, filtered, filters, changeFilters, page, pageCount, pageItems, setPage };
}
