import type { PreviewItem } from "@renderer/lib/intake/intake";
import { nameInCsv } from "@renderer/lib/intake/meta-csv";
import type { ImageMeta } from "@shared/types";
import type { FolderCsv } from "../intake/folder-csv";

export interface ReviewRow extends PreviewItem {
  meta?: ImageMeta;
}

export type MetaFilter = "all" | "matched" | "unmatched";

export interface MatchStats {
  /** CSV rows, not images: one row can serve two images, and one image can account for two rows. */
  matched: number;
  /** The names in the CSV that no listed image has. */
  unmatchedRows: string[];
  /** Those that several images have. */
  sharedRows: string[];
  /** The images without metadata. */
  noMeta: number;
}

export function withMeta(items: PreviewItem[], csv: FolderCsv[]): ReviewRow[] {
  const nearestFirst = csv
    .toSorted((a, b) => b.folder.length - a.folder.length)
    // A plain lookup would find metadata for "constructor.png".
    .map(({ folder, metaMap }) => ({ folder, byKey: new Map(Object.entries(metaMap)) }));

  return items.map((item) => {
    const own = nearestFirst.filter(({ folder }) => item.path.startsWith(folder));
    const found = keysOf(item).flatMap((key) => own.map(({ byKey }) => byKey.get(key)));
    return { ...item, meta: found.find(Boolean) };
  });
}

/** Over all rows, ticked or not. */
export function matchStatsOf(rows: ReviewRow[], csv: FolderCsv[]): MatchStats {
  const counted = csv.flatMap(({ folder, metaMap }) => {
    const counts = new Map(Object.keys(metaMap).map((name) => [name, 0]));
    for (const key of rows.filter(({ path }) => path.startsWith(folder)).flatMap(keysOf)) {
      const count = counts.get(key);
      if (count !== undefined) counts.set(key, count + 1);
    }
    return [...counts];
  });
  const namesWith = (fits: (count: number) => boolean) =>
    counted.filter(([, count]) => fits(count)).map(([name]) => name);
  const unmatchedRows = namesWith((count) => count === 0);
  return {
    matched: counted.length - unmatchedRows.length,
    unmatchedRows,
    sharedRows: namesWith((count) => count > 1),
    noMeta: filterRows(rows, "unmatched").length,
  };
}

export function filterRows(rows: ReviewRow[], filter: MetaFilter): ReviewRow[] {
  return filter === "all" ? rows : rows.filter(({ meta }) => !!meta === (filter === "matched"));
}

/**
 * The paths of the rows that share a name without extension, by which the import finds their metadata. A batch
 * replacement takes it for an item code in any letter case, and the later picture would replace the earlier one.
 */
export function duplicatePathsOf(rows: ReviewRow[], batchReplace = false): Set<string> {
  const firstPaths = new Map<string, string>();
  const duplicates = new Set<string>();
  for (const { filename, path } of rows) {
    const name = batchReplace ? nameInCsv(filename).toUpperCase() : nameInCsv(filename);
    const first = firstPaths.get(name);
    if (first) duplicates.add(first).add(path);
    else firstPaths.set(name, path);
  }
  return duplicates;
}

export function folderOf({ relPath = "" }: PreviewItem): string {
  return relPath.slice(0, Math.max(0, relPath.lastIndexOf("/")));
}

/** The names under which a CSV may list the image, the preferred one first. */
function keysOf({ filename, relPath = filename }: PreviewItem): string[] {
  return [...new Set([nameInCsv(filename), nameInCsv(relPath)])];
}
