// How a browsing scope reads in SQL. In every statement `p` is a placement and `i` an image.

import type { ArchiveLevel, ListImagesQuery } from "@shared/types";

export type Scope = Pick<ListImagesQuery, "storeId" | "categoryId" | "groupId">;

/** A piece of SQL with the values of its named parameters. */
export interface Clause {
  sql: string;
  params?: object;
}

export const LEVEL_COLUMNS: Record<ArchiveLevel, string> = {
  store: "store_id",
  category: "category_id",
  group: "group_id",
};

/**
 * What every count and every scoped list goes by: the active placements, reuse included, whose image exists.
 * CROSS JOIN makes SQLite start from the placements, where the scope's index is.
 */
export const PLACED_IMAGES = "placements p CROSS JOIN images i ON i.id = p.image_id AND p.status = 'active'";

/** The condition on `p`, to be bound with the scope itself; null when the scope names nothing. */
export function scopeCondition({ storeId, categoryId, groupId }: Scope): string | null {
  const conditions = [
    isGiven(storeId) && "p.store_id = @storeId",
    isGiven(categoryId) && "p.category_id = @categoryId",
    isGiven(groupId) && "p.group_id = @groupId",
  ];
  return conditions.filter(Boolean).join(" AND ") || null;
}

/** A partner's query arrives as plain JSON, where "no value" may be null. */
export function isGiven<T>(value: T | null | undefined): value is T {
  return value !== undefined && value !== null;
}
