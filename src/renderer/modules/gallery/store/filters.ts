// Where the user stands in the archive, what narrows the images there, and the queries that follow.

import type { LabelCountsQuery } from "@shared/ipc/labels";
import type { ArchiveLevel, ListImagesQuery, ScopeFacet } from "@shared/types";

/** A level is never set without the levels above it. */
export interface GalleryNav {
  storeId: number | null;
  categoryId: number | null;
  groupId: number | null;
}

export type Availability = "all" | "available" | "unavailable";

/** Also one entry of the filter history. Its lists and records are replaced, never changed in place. */
export interface FilterSnapshot {
  search: string;
  labelIds: number[];
  untagged: boolean;
  availability: Availability;
  /** Local "YYYY-MM-DD HH:MM:SS", inclusive; empty for an open end. */
  importedFrom: string;
  importedTo: string;
  facetScope: ScopeFacet | null;
  /** The keyword over each level's cards. It narrows the cards only, never the images. */
  entityFilters: Record<ArchiveLevel, string>;
}

export const ALL_STORES: GalleryNav = { storeId: null, categoryId: null, groupId: null };

export const NO_FILTERS: FilterSnapshot = {
  search: "",
  labelIds: [],
  untagged: false,
  availability: "all",
  importedFrom: "",
  importedTo: "",
  facetScope: null,
  entityFilters: { store: "", category: "", group: "" },
};

export function mergeNav(nav: GalleryNav, change: Partial<GalleryNav>): GalleryNav {
  const merged = { ...nav, ...change };
  if (merged.storeId === null) return ALL_STORES;
  return merged.categoryId === null ? { ...merged, groupId: null } : merged;
}

/** The kind of the entities directly below the current place; null inside a group. */
export function levelBelow({ storeId, categoryId, groupId }: GalleryNav): ArchiveLevel | null {
  if (storeId === null) return "store";
  if (categoryId === null) return "category";
  return groupId === null ? "group" : null;
}

export function snapshotOf(state: FilterSnapshot): FilterSnapshot {
  const { search, labelIds, untagged, availability, importedFrom, importedTo, facetScope, entityFilters } =
    state;
  return { search, labelIds, untagged, availability, importedFrom, importedTo, facetScope, entityFilters };
}

export function hasAnyFilter(filters: FilterSnapshot): boolean {
  return filters.search !== "" || hasBarFilter(filters);
}

/** Whether a condition of the filter bar is set. The search text belongs to the toolbar. */
export function hasBarFilter(filters: FilterSnapshot): boolean {
  return (
    filters.importedFrom !== "" ||
    filters.importedTo !== "" ||
    filters.labelIds.length > 0 ||
    filters.untagged ||
    filters.availability !== "all" ||
    filters.facetScope !== null
  );
}

export function scopeQuery({ storeId, categoryId, groupId }: GalleryNav) {
  return {
    storeId: storeId ?? undefined,
    categoryId: categoryId ?? undefined,
    groupId: groupId ?? undefined,
  };
}

/** The three ids of a group; nothing above one. */
export function groupScope({ storeId, categoryId, groupId }: GalleryNav) {
  if (storeId === null || categoryId === null || groupId === null) return undefined;
  return { storeId, categoryId, groupId };
}

export function labelQuery(filters: FilterSnapshot): Pick<ListImagesQuery, "labelIds" | "untagged"> {
  return {
    labelIds: filters.labelIds.length > 0 ? filters.labelIds : undefined,
    untagged: filters.untagged || undefined,
  };
}

/** Every condition but those on labels: a label's count is what choosing it alone would leave. */
export function countsQuery(nav: GalleryNav, filters: FilterSnapshot): LabelCountsQuery {
  const { availability } = filters;
  return {
    ...scopeQuery(nav),
    unavailable: availability === "all" ? undefined : availability === "unavailable",
    importedFrom: filters.importedFrom || undefined,
    importedTo: filters.importedTo || undefined,
    facetScope: filters.facetScope ?? undefined,
    search: filters.search || undefined,
  };
}
