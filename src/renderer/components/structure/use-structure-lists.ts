import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { onHostIsBack } from "@renderer/stores/remote-store";
import { useCallback, useEffect } from "react";

type OnError = (error: unknown) => void;

/** The stores, and the categories of one of them. A failure is silent unless `onError` takes it. */
export function useStoreCategories(storeId: number | null, onError?: OnError) {
  const listCategories = useCallback(
    async () => (storeId === null ? [] : invoke("categories:list", { storeId })),
    [storeId],
  );
  const { items: categories, isEmpty } = useList(listCategories, onError);
  return {
    stores: useList(listStores, onError).items,
    categories,
    lacksCategory: storeId !== null && isEmpty,
  };
}

export function useGroups(storeId: number | null, categoryId: number | null, onError: OnError) {
  const listGroups = useCallback(
    async () =>
      storeId === null || categoryId === null ? [] : invoke("groups:list", { storeId, categoryId }),
    [storeId, categoryId],
  );
  return useList(listGroups, onError);
}

const listStores = () => invoke("stores:list");

function useList<Item>(request: () => Promise<Item[]>, onError?: OnError) {
  // Stores, categories and groups are also made on other pages, while this one is hidden.
  const isVisible = usePageVisible();
  const { data, reload } = useQuery(request, { enabled: isVisible, onError });
  useEffect(() => {
    if (isVisible) return onHostIsBack(reload);
  }, [isVisible, reload]);
  return { items: data ?? [], isEmpty: data?.length === 0, reload };
}
