import type { PreviewItem } from "@renderer/lib/intake/intake";
import { stripExt } from "@renderer/lib/intake/meta-csv";
import type { ImageMeta } from "@shared/types";

export interface ReviewRow extends PreviewItem {
  meta?: ImageMeta;
}

export type MetaFilter = "all" | "matched" | "unmatched";

export interface MatchStats {
  /** CSV rows, not images: one row can serve two images, and one image can account for two rows. */
  matched: number;
  /** The names in the CSV that no listed image has. */
  unmatchedRows: string[];
  /** The images without metadata. */
  noMeta: number;
}

type MetaMap = Record<string, ImageMeta>;

export function withMeta(items: PreviewItem[], metaMap: MetaMap): ReviewRow[] {
  // A plain lookup would find metadata for "constructor.png".
  const byKey = new Map(Object.entries(metaMap));
  return items.map((item) => ({
    ...item,
    meta: keysOf(item)
      .map((key) => byKey.get(key))
      .find(Boolean),
  }));
}

/** Over all rows, ticked or not. */
export function matchStatsOf(rows: ReviewRow[], metaMap: MetaMap): MatchStats {
  const imageKeys = new Set(rows.flatMap(keysOf));
  const csvKeys = Object.keys(metaMap);
  const unmatchedRows = csvKeys.filter((key) => !imageKeys.has(key));
  return {
    matched: csvKeys.length - unmatchedRows.length,
    unmatchedRows,
    noMeta: filterRows(rows, "unmatched").length,
  };
}

export function filterRows(rows: ReviewRow[], filter: MetaFilter): ReviewRow[] {
  return filter === "all" ? rows : rows.filter(({ meta }) => !!meta === (filter === "matched"));
}

/** The paths of the rows that share a name without extension, by which the import finds their metadata. */
export function duplicatePathsOf(rows: ReviewRow[]): Set<string> {
  const firstPaths = new Map<string, string>();
  const duplicates = new Set<string>();
  for (const { filename, path } of rows) {
    const first = firstPaths.get(stripExt(filename));
    if (first) duplicates.add(first).add(path);
    else firstPaths.set(stripExt(filename), path);
  }
  return duplicates;
}

export function folderOf({ relPath = "" }: PreviewItem): string {
  return relPath.slice(0, Math.max(0, relPath.lastIndexOf("/")));
}

/** The names under which a CSV may list the image, the preferred one first. */
function keysOf({ filename, relPath = filename }: PreviewItem): string[] {
  return [stripExt(filename), stripExt(relPath)];
}
