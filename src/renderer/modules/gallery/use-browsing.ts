/*
 * Combines what the gallery shows and what the user has picked into one object. Closing the image
 * is handed to the search, the search's hits go to the selection, and the selection goes to the
 * batch operations together with showChange, so the hooks build on one another in that order.
 * Changes come back through showChange.
 */
import { unlessHeld, useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { useCallback, useEffect, useState } from "react";
import { useGalleryBatchOps } from "./batch/use-batch-ops";
import { useSelection } from "./batch/use-selection";
import type { OnImagesChanged } from "./image-changes";
import { useImageSearch } from "./search/use-image-search";
import { hasAnyFilter, levelBelow } from "./store/filters";
import { onPlaceChange, refreshGallery, useGalleryStore } from "./store/gallery-store";

export type Browsing = ReturnType<typeof useBrowsing>;

/** The open image, the search by picture and the selection, and how they act on one another. */
export function useBrowsing() {
  const level = useGalleryStore((state) => levelBelow(state.nav));
  const isFiltered = useGalleryStore(hasAnyFilter);

  const [openImageId, setOpenImageId] = useState<number | null>(null);
  const openImage = useCallback((id: number) => setOpenImageId(id), []);
  const closeImage = useCallback(() => setOpenImageId(null), []);
  useEffect(() => onPlaceChange(closeImage), [closeImage]);

  const search = useImageSearch(closeImage);
  // Cards give way to images where no level lies below the current place, and also wherever a
  // search or a filter picks images out.
  const showImageList = level === null || search.result !== null || isFiltered;
  const selection = useSelection(showImageList, search.result?.items);

  const showChange: OnImagesChanged = (ids, change) => {
    if (change === null) {
      // The updater looks at the image open at that moment: if 7 is open, a change of null for [7,
      // 9] closes it, while one for [9] leaves it.
      setOpenImageId((id) => (id !== null && ids.includes(id) ? null : id));
      selection.deselect(ids);
    }
    search.changeHits(ids, change);
    void refreshGallery();
  };
  const batch = useGalleryBatchOps(selection, showChange);

  /** Each press undoes one thing, the most recent kind first. */
  function stepBack() {
    if (search.searchOpen) return search.exitSearch();
    if (openImageId !== null) return closeImage();
    if (selection.selectMode) return selection.exit();
    return isFiltered && useGalleryStore.getState().clearFilters();
  }
  useShortcuts({ Escape: unlessHeld(stepBack) });

  return { level, showImageList, openImageId, openImage, closeImage, search, selection, batch, showChange };
}
