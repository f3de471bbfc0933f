import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { invoke } from "@renderer/lib/requests/invoke";
import { onHostIsBack } from "@renderer/stores/remote-store";
import { useCallback, useEffect, useRef, useState } from "react";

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

/**
 * What `request` answered last. The answer to an earlier `request` is never shown, not even while the new
 * one is on its way or after it failed: one store's categories must not be on offer under another store.
 */
function useList<Item>(request: () => Promise<Item[]>, onError?: OnError) {
  const [answer, setAnswer] = useState<{ request: unknown; items: Item[] }>();
  const wanted = useRef<unknown>(null);

  const reload = useCallback(async () => {
    try {
      const items = await request();
      if (wanted.current === request) setAnswer({ request, items });
    } catch (error) {
      if (wanted.current === request) onError?.(error);
    }
  }, [request, onError]);

  // Stores, categories and groups are also made on other pages, while this one is hidden.
  const isPageVisible = usePageVisible();
  useEffect(() => {
    if (!isPageVisible) return;
    wanted.current = request;
    void reload();
    const stopListening = onHostIsBack(reload);
    return () => {
      stopListening();
      wanted.current = null;
    };
  }, [request, reload, isPageVisible]);

  const items = answer?.request === request ? answer.items : undefined;
  return { items: items ?? [], isEmpty: items?.length === 0, reload };
}
