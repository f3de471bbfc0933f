// One query becomes one FROM and WHERE, so that the list, its ids and its label counts always agree.

import { AppError } from "@shared/errors";
import type { ListImagesQuery, ScopeFacet } from "@shared/types";
import { linksTable } from "../labels/label-link-repo";
import { type Clause, isGiven, LEVEL_COLUMNS, PLACED_IMAGES, scopeCondition } from "../placed-images";
import { matchKeywords } from "./keywords";

export type ImageQuery = Omit<ListImagesQuery, "limit" | "offset">;

const FACET_SCOPE_TYPES: readonly unknown[] = Object.keys(LEVEL_COLUMNS);

const SORT_COLUMNS = new Map<unknown, string>([
  ["imported_at", "i.imported_at"],
  ["name", "i.name"],
  ["width", "i.width"],
  ["height", "i.height"],
  ["size", "i.size_bytes"],
]);

/** "FROM … WHERE …" with one row for each matching image `i`, for `readAside`. */
export function buildListImageClause(query: ImageQuery): Required<Clause> {
  const { storeId, categoryId, groupId, unavailable, importedFrom, importedTo } = query;
  const inScope = scopeCondition(query);
  const conditions: (Clause | null | undefined | false | "")[] = [
    inScope && { sql: inScope, params: { storeId, categoryId, groupId } },
    isGiven(unavailable) && { sql: "i.unavailable = @flag", params: { flag: Number(unavailable) } },
    importedFrom && { sql: "i.imported_at >= @importedFrom", params: { importedFrom } },
    importedTo && { sql: "i.imported_at <= @importedTo", params: { importedTo } },
    query.untagged && { sql: `NOT EXISTS (SELECT 1 FROM ${linksTable()} WHERE image_id = i.id)` },
    ...(query.labelIds ?? []).map(carriesLabel),
    query.facetScope && isPlacedIn(query.facetScope),
    query.search && matchKeywords(query.search, query),
  ];

  const clauses = conditions.flatMap((condition) => condition || []);
  const where = clauses.map(({ sql }) => sql).join(" AND ") || "true";
  return {
    sql: `FROM ${inScope ? PLACED_IMAGES : "images i"} WHERE ${where}`,
    params: Object.assign({}, ...clauses.map(({ params }) => params)),
  };
}

/** The id comes last, or images with equal keys could change places from one page to the next. */
export function orderOf(query: ImageQuery): string {
  const column = SORT_COLUMNS.get(query.sortBy) ?? (scopeCondition(query) ? "p.seq" : "i.seq");
  const direction = query.sortOrder === "desc" ? "DESC" : "ASC";
  return `ORDER BY ${column} ${direction}, i.id ${direction}`;
}

function carriesLabel(labelId: number, index: number): Clause {
  return {
    sql: `EXISTS (SELECT 1 FROM ${linksTable()} WHERE image_id = i.id AND label_id = @label${index})`,
    params: { [`label${index}`]: labelId },
  };
}

function isPlacedIn({ type, ids }: ScopeFacet): Clause | null {
  if (!ids || ids.length === 0) return null;
  // The type chooses a piece of the statement, and a partner machine can send anything.
  if (!FACET_SCOPE_TYPES.includes(type) || !Array.isArray(ids)) {
    throw new AppError("E_PARAM", `非法 facetScope：type=${type}`);
  }
  return {
    sql: `i.id IN (
      SELECT image_id FROM placements
      WHERE status = 'active' AND ${LEVEL_COLUMNS[type]} IN (SELECT value FROM json_each(@facetIds)))`,
    params: { facetIds: JSON.stringify(ids) },
  };
}
