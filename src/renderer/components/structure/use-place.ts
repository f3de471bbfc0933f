import { useLatest } from "@renderer/lib/hooks/use-latest";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure } from "@renderer/stores/toast-store";
import type { CategoryWithCount, GroupWithCount, StoreWithCount } from "@shared/types";
import { useCallback, useEffect } from "react";
import type { PickerValue } from "./store-category-group-picker";

/** The records of a place. Each is missing while its list is on its way. */
export interface Place {
  store?: StoreWithCount;
  category?: CategoryWithCount;
  group?: GroupWithCount;
}

/**
 * The records that the ids name, and the lists in which they stand. When one of them turns out to have been
 * deleted, `moveUp` is given the part of the place that is left.
 */
export function usePlace(ids: PickerValue, reloadKey: unknown, moveUp: (rest: PickerValue) => void) {
  const { storeId, categoryId, groupId } = ids;
  const listCategories = useCallback(
    async () => (storeId === null ? [] : invoke("categories:list", { storeId })),
    [storeId],
  );
  const listGroups = useCallback(
    async () =>
      storeId === null || categoryId === null ? [] : invoke("groups:list", { storeId, categoryId }),
    [storeId, categoryId],
  );
  const options = { revision: reloadKey, onError: toastFailure };
  const stores = useQuery(listStores, options);
  const categories = useQuery<CategoryWithCount[]>(listCategories, options);
  const groups = useQuery<GroupWithCount[]>(listGroups, options);

  // From the bottom up: of several moves in one redraw the last one holds.
  const place: Place = {
    group: useRecord(groups.data, groupId, () => moveUp({ storeId, categoryId, groupId: null })),
    category: useRecord(categories.data, categoryId, () =>
      moveUp({ storeId, categoryId: null, groupId: null }),
    ),
    store: useRecord(stores.data, storeId, () => moveUp({ storeId: null, categoryId: null, groupId: null })),
  };
  return { levels: { store: stores, category: categories, group: groups }, place };
}

const listStores = () => invoke("stores:list");

/** Only a list that has just arrived proves a deletion: an older one also lacks what was created since. */
function useRecord<Item extends { id: number }>(
  list: Item[] | undefined,
  id: number | null,
  onDeleted: () => void,
) {
  const record = list?.find((item) => item.id === id);
  const latest = useLatest({ isMissing: id !== null && !record, onDeleted });
  useEffect(() => {
    if (list && latest.current.isMissing) latest.current.onDeleted();
  }, [list, latest]);
  return record;
}
