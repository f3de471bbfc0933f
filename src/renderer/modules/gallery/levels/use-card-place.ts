import type { GridPlace } from "@renderer/lib/pictures/use-virtual-grid";
import { onLibraryChange } from "@renderer/stores/remote-store";
import type { ArchiveLevel } from "@shared/types";
import { useGalleryStore } from "../store/gallery-store";

const places = new Map<string, GridPlace>();

// The ids of one library mean other things in the next.
onLibraryChange(() => places.clear());

/** Where these cards were left, for whoever comes back up to them. Each search above them begins at the top. */
export function useCardPlace(level: ArchiveLevel): GridPlace {
  const key = useGalleryStore(({ nav, entityFilters }) =>
    [nav.storeId, nav.categoryId, entityFilters[level]].join(),
  );
  const place = places.get(key) ?? { itemsAbove: 0 };
  places.set(key, place);
  return place;
}
