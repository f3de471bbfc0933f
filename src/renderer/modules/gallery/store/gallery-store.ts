// The place, the filters and the page of images. They outlive the gallery page, which may be unmounted while
// other pages are shown. Every condition takes effect at once; only the search waits for a pause in typing.

import { invoke } from "@renderer/lib/requests/invoke";
import { newestOnly } from "@renderer/lib/requests/newest";
import { isPartnerMachine, onLibraryChange } from "@renderer/stores/remote-store";
import { toastFailure } from "@renderer/stores/toast-store";
import type {
  ArchiveLevel,
  ImageListItem,
  ImageSortKey,
  Label,
  Page,
  ScopeFacet,
  SortOrder,
} from "@shared/types";
import { create } from "zustand";
import { shallow } from "zustand/shallow";
import {
  ALL_STORES,
  type Availability,
  countsQuery,
  type FilterSnapshot,
  type GalleryNav,
  labelQuery,
  mergeNav,
  NO_FILTERS,
  snapshotOf,
} from "./filters";

export const PAGE_SIZE_OPTIONS = [60, 120, 240];
export const SEARCH_DEBOUNCE_MS = 300;
const DEFAULT_PAGE_SIZE = 120;
const FILTER_HISTORY_CAP = 20;
const EMPTY_PAGE = { items: [], total: null };

interface GalleryState extends FilterSnapshot {
  nav: GalleryNav;
  sortBy: ImageSortKey;
  sortOrder: SortOrder;
  /**
   * Stays on the screen while the next one loads, unless the whole view changes. No total is known until an
   * answer has come.
   */
  page: { items: ImageListItem[]; total: number | null };
  pageSize: number;
  /** From 1. */
  pageNum: number;
  loading: boolean;
  /** When it changes, the page loads the stores, categories, groups and labels again. */
  version: number;
  /** By label id, under all conditions but those on labels. Null until they have been fetched. */
  labelCounts: Map<number, number> | null;
  /** Changes with each new query, not with a reload. The grids then scroll to the top. */
  listNonce: number;
  /** Both oldest first. */
  filterUndo: FilterSnapshot[];
  filterRedo: FilterSnapshot[];
  filterHistory: { canUndo: boolean; canRedo: boolean };

  setNav(change: Partial<GalleryNav>): void;
  setSearch(search: string): void;
  setLabelFilter(labelIds: number[], untagged: boolean): void;
  setImportedRange(importedFrom: string, importedTo: string): void;
  setAvailability(availability: Availability): void;
  setFacetScope(facetScope: ScopeFacet | null): void;
  setSort(sortBy: ImageSortKey, sortOrder: SortOrder): void;
  setPage(pageNum: number): void;
  setPageSize(pageSize: number): void;
  setEntityFilter(level: ArchiveLevel, keyword: string): void;
  clearFilters(): void;
  undoFilter(): void;
  redoFilter(): void;
  bump(): void;
  /** Never fails: a failure becomes a toast. */
  loadImages(): Promise<void>;
}

let searchTimer: ReturnType<typeof setTimeout> | undefined;
const beginLoad = newestOnly();

export const useGalleryStore = create<GalleryState>((set, get) => ({
  ...NO_FILTERS,
  ...history([], []),
  nav: ALL_STORES,
  sortBy: "seq",
  sortOrder: "asc",
  page: EMPTY_PAGE,
  pageSize: DEFAULT_PAGE_SIZE,
  pageNum: 1,
  loading: false,
  version: 0,
  labelCounts: null,
  listNonce: 0,

  setNav(change) {
    const nav = mergeNav(get().nav, change);
    // A filter that was tried at one place would, undone at another, hide images there.
    startQuery({ nav, search: "", facetScope: null, page: EMPTY_PAGE, ...history([], []) });
  },
  setSearch(search) {
    // A burst of typing is one step of the history.
    if (search !== get().search && searchTimer === undefined) recordFilters();
    set({ search, pageNum: 1, loading: true });
    clearTimeout(searchTimer);
    searchTimer = setTimeout(() => startQuery({}), SEARCH_DEBOUNCE_MS);
  },
  setLabelFilter(labelIds, untagged) {
    const isSame = labelIds.join() === get().labelIds.join() && untagged === get().untagged;
    if (!isSame) changeFilters({ labelIds, untagged });
  },
  setImportedRange(importedFrom, importedTo) {
    const isSame = importedFrom === get().importedFrom && importedTo === get().importedTo;
    if (!isSame) changeFilters({ importedFrom, importedTo });
  },
  setAvailability(availability) {
    if (availability !== get().availability) changeFilters({ availability });
  },
  setFacetScope: (facetScope) => changeFilters({ facetScope }),
  setSort: (sortBy, sortOrder) => startQuery({ sortBy, sortOrder }),
  setPage(pageNum) {
    if (pageNum >= 1 && pageNum !== get().pageNum) startQuery({ pageNum });
  },
  setPageSize(pageSize) {
    if (pageSize !== get().pageSize) startQuery({ pageSize });
  },
  setEntityFilter(level, keyword) {
    const { entityFilters } = get();
    if (keyword === entityFilters[level]) return;
    recordFilters();
    set({ entityFilters: { ...entityFilters, [level]: keyword } });
  },
  clearFilters: () => changeFilters({ ...NO_FILTERS, page: EMPTY_PAGE }),
  undoFilter() {
    const { filterUndo, filterRedo } = get();
    const entry = filterUndo.at(-1);
    if (entry) startQuery({ ...entry, ...history(filterUndo.slice(0, -1), withCurrent(filterRedo)) });
  },
  redoFilter() {
    const { filterUndo, filterRedo } = get();
    const entry = filterRedo.at(-1);
    if (entry) startQuery({ ...entry, ...history(withCurrent(filterUndo), filterRedo.slice(0, -1)) });
  },
  bump: () => set({ version: get().version + 1 }),
  loadImages,
}));

// The ids of one library mean other things in the next.
onLibraryChange(() => {
  stopSearchTimer();
  beginLoad();
  useGalleryStore.setState(useGalleryStore.getInitialState());
});

/** After a write: loads the level lists and the page of images again. The grid keeps its place. */
export function refreshGallery(): Promise<void> {
  useGalleryStore.getState().bump();
  return loadImages();
}

/** No image carries a label that was deleted or merged away: it leaves the filters, also those to be undone. */
export function dropMissingLabels(existing: Label[]): void {
  const withoutMissing = (filters: FilterSnapshot) => ({
    ...filters,
    labelIds: filters.labelIds.filter((id) => existing.some((label) => label.id === id)),
  });
  const state = useGalleryStore.getState();
  const { labelIds } = withoutMissing(state);
  useGalleryStore.setState({
    filterUndo: state.filterUndo.map(withoutMissing),
    filterRedo: state.filterRedo.map(withoutMissing),
  });
  if (labelIds.length < state.labelIds.length) startQuery({ labelIds });
}

/** Calls `listener` when the store, the category or the group changes. Returns the function that stops it. */
export function onPlaceChange(listener: () => void): () => void {
  return useGalleryStore.subscribe(({ nav }, previous) => {
    if (!shallow(nav, previous.nav)) listener();
  });
}

/** Calls `listener` when the images of the same place are asked for under other conditions. */
export function onQueryChange(listener: () => void): () => void {
  return useGalleryStore.subscribe(({ nav, listNonce }, previous) => {
    if (listNonce !== previous.listNonce && shallow(nav, previous.nav)) listener();
  });
}

export function pageCount(total: number, pageSize: number): number {
  return Math.max(1, Math.ceil(total / pageSize));
}

function changeFilters(change: Partial<GalleryState>): void {
  recordFilters();
  startQuery(change);
}

function recordFilters(): void {
  useGalleryStore.setState(({ filterUndo }) => history(withCurrent(filterUndo), []));
}

function withCurrent(stack: FilterSnapshot[]): FilterSnapshot[] {
  return [...stack, snapshotOf(useGalleryStore.getState())].slice(-FILTER_HISTORY_CAP);
}

function history(filterUndo: FilterSnapshot[], filterRedo: FilterSnapshot[]) {
  const filterHistory = { canUndo: filterUndo.length > 0, canRedo: filterRedo.length > 0 };
  return { filterUndo, filterRedo, filterHistory };
}

function startQuery(change: Partial<GalleryState>): void {
  stopSearchTimer();
  useGalleryStore.setState(({ listNonce }) => ({ pageNum: 1, listNonce: listNonce + 1, ...change }));
  void loadImages();
}

function stopSearchTimer(): void {
  clearTimeout(searchTimer);
  searchTimer = undefined;
}

async function loadImages(): Promise<void> {
  const query = useGalleryStore.getState();
  const isNewest = beginLoad();
  useGalleryStore.setState({ loading: true });

  try {
    // The page waits for the counts, so that the grid and the labels' numbers change together.
    const [page, counts] = await Promise.all([fetchPage(query), fetchLabelCounts(query)]);
    if (!isNewest()) return;

    const lastPage = pageCount(page.total, query.pageSize);
    if (query.pageNum > lastPage) {
      useGalleryStore.setState({ pageNum: lastPage });
      return await loadImages();
    }
    useGalleryStore.setState({ page, labelCounts: counts ?? query.labelCounts, loading: false });
  } catch (error) {
    if (!isNewest()) return;
    useGalleryStore.setState({ loading: false });
    toastFailure(error);
  }
}

function fetchPage(state: GalleryState): Promise<Page<ImageListItem>> {
  const { nav, sortBy, sortOrder, pageSize, pageNum } = state;
  const paging = { sortBy, sortOrder, limit: pageSize, offset: (pageNum - 1) * pageSize };
  return invoke("images:list", { ...countsQuery(nav, state), ...labelQuery(state), ...paging });
}

/** Null when they cannot be had; the images are worth showing without them. */
async function fetchLabelCounts(state: GalleryState): Promise<Map<number, number> | null> {
  // A partner does not know the host's labels.
  if (isPartnerMachine()) return null;
  const counts = await invoke("labels:counts", countsQuery(state.nav, state)).catch(() => null);
  return counts && new Map(counts.map(({ labelId, count }) => [labelId, count]));
}
