import { withMembers } from "@renderer/lib/sets";
import { useMemo, useState } from "react";
import type { FolderCsv } from "../intake/folder-csv";
import { useImportWorkbench } from "../workbench-store";
import { duplicatePathsOf, filterRows, type MetaFilter, matchStatsOf, withMeta } from "./rules";

const NO_CSV: FolderCsv[] = [];

export type Review = ReturnType<typeof useReview>;

/** The draft's images with their metadata, and which of them a submission would take. */
export function useReview(batchReplace: boolean) {
  const items = useImportWorkbench((state) => state.items);
  const checked = useImportWorkbench((state) => state.checked);
  // A batch replacement stores no metadata.
  const csv = useImportWorkbench((state) => (batchReplace ? NO_CSV : state.csv));
  const { setItems, setChecked } = useImportWorkbench.getState();

  // A filter belongs to the metadata for which it was chosen.
  const [choice, setChoice] = useState({ csv, filter: "all" as MetaFilter });
  const metaFilter = choice.csv === csv ? choice.filter : "all";

  const rows = useMemo(() => withMeta(items, csv), [items, csv]);
  const matchStats = useMemo(() => (csv.length > 0 ? matchStatsOf(rows, csv) : null), [rows, csv]);
  const visibleRows = useMemo(() => filterRows(rows, metaFilter), [rows, metaFilter]);
  const selectedItems = useMemo(
    () => visibleRows.filter(({ path }) => checked.has(path)),
    [visibleRows, checked],
  );
  const duplicatePaths = useMemo(
    () => duplicatePathsOf(selectedItems, batchReplace),
    [selectedItems, batchReplace],
  );

  function tick(paths: string[], on: boolean): void {
    setChecked((current) => withMembers(current, paths, on));
  }

  return {
    rows,
    checked,
    /** Null without metadata. */
    matchStats,
    metaFilter,
    visibleRows,
    /** A row that the filter hides is not submitted, even when it is ticked. */
    selectedItems,
    duplicatePaths,
    setMetaFilter: (filter: MetaFilter) => setChoice({ csv, filter }),
    toggleChecked: (path: string) => tick([path], !checked.has(path)),
    toggleAll: (on: boolean) =>
      tick(
        visibleRows.map(({ path }) => path),
        on,
      ),
    removeItem(path: string) {
      setItems((current) => current.filter((item) => item.path !== path));
      tick([path], false);
    },
  };
}
