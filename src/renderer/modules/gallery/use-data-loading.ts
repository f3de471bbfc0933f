// The lists behind the cards, the breadcrumb and the filter bar.

import { invoke } from "@renderer/lib/requests/invoke";
import type { CategoryWithCount, GroupWithCount, StoreWithCount } from "@shared/types";
import { useCallback } from "react";
import { useGalleryStore } from "./store/gallery-store";
import { useAnswer } from "./use-answer";

/** The records of the current place. Each is missing while its list is on its way. */
export interface Place {
  store?: StoreWithCount;
  category?: CategoryWithCount;
  group?: GroupWithCount;
}

export type GalleryData = ReturnType<typeof useGalleryDataLoading>;

export function useGalleryDataLoading() {
  const { storeId, categoryId, groupId } = useGalleryStore((state) => state.nav);
  const version = useGalleryStore((state) => state.version);

  const listCategories = useCallback(
    async () => (storeId === null ? [] : invoke("categories:list", { storeId })),
    [storeId],
  );
  const listGroups = useCallback(
    async () =>
      storeId === null || categoryId === null ? [] : invoke("groups:list", { storeId, categoryId }),
    [storeId, categoryId],
  );
  const stores = useAnswer(listStores, version);
  const categories = useAnswer(listCategories, version);
  const groups = useAnswer(listGroups, version);
  const labels = useAnswer(listLabels, version).data ?? [];

  const place: Place = {
    store: stores.data?.find(({ id }) => id === storeId),
    category: categories.data?.find(({ id }) => id === categoryId),
    group: groups.data?.find(({ id }) => id === groupId),
  };
  return { levels: { store: stores, category: categories, group: groups }, labels, place };
}

const listStores = () => invoke("stores:list");
const listLabels = () => invoke("labels:list");
