import { formatCount } from "@renderer/lib/format/count";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { isPartnerMachine } from "@renderer/stores/remote-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import type { ImageListItem, ImageSearchResult } from "@shared/types";
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { useShallow } from "zustand/react/shallow";
import { hasStatusAndTime, labelQuery, scopeQuery, statusAndTimeQuery } from "../store/filters";
import { onPlaceChange, useGalleryStore } from "../store/gallery-store";

const MAX_HITS = 120;
const MIN_SIMILARITY = 0.2;

interface SearchState {
  /** The panel. Closing it leaves the results on the screen. */
  searchOpen: boolean;
  searchFilePath: string;
  searchLoading: boolean;
  /** Of the last search that succeeded. */
  result: ImageSearchResult | null;
}

const IDLE: SearchState = { searchOpen: false, searchFilePath: "", searchLoading: false, result: null };

export type ImageSearch = ReturnType<typeof useImageSearch>;

/** Search by picture within the current category or group. `onFound` is called when a search returns. */
export function useImageSearch(onFound: () => void) {
  const [state, setState] = useState(IDLE);
  const update = (change: Partial<SearchState>) => setState((current) => ({ ...current, ...change }));
  // Counts the exits, so that an answer from before one is not shown after it.
  const session = useRef(0);

  const exitSearch = useCallback(() => {
    session.current++;
    setState(IDLE);
  }, []);
  useEffect(() => onPlaceChange(exitSearch), [exitSearch]);

  function acceptSearchFile(file: File): void {
    const searchFilePath = window.api.filePath(file);
    if (searchFilePath) update({ searchFilePath });
    else toastError("无法读取文件路径，请重试");
  }

  async function runSearchByImage(): Promise<void> {
    const startedIn = session.current;
    update({ searchLoading: true });
    await attempt(async () => {
      const result = await search(state.searchFilePath);
      if (!result || startedIn !== session.current) return;
      update({ result });
      onFound();
      toastSuccess(describeResult(result));
    });
    if (startedIn === session.current) update({ searchLoading: false });
  }

  /** Searching again may cost a cloud call, so what happens to a hit is copied in; null removes it. */
  function changeHits(ids: number[], change: Partial<ImageListItem> | null): void {
    setState((current) => {
      if (!current.result) return current;
      const items = current.result.items.flatMap((hit) => {
        if (!ids.includes(hit.id)) return [hit];
        return change ? [{ ...hit, ...change }] : [];
      });
      return { ...current, result: { ...current.result, items } };
    });
  }

  // A condition may be set while the hits are on the screen, and an action may take a hit out of it.
  const conditions = useGalleryStore(
    useShallow(({ availability, importedFrom, importedTo }) => ({ availability, importedFrom, importedTo })),
  );
  const result = useMemo(
    () =>
      state.result && {
        ...state.result,
        items: state.result.items.filter((hit) => hasStatusAndTime(hit, conditions)),
      },
    [state.result, conditions],
  );

  const setSearchOpen = (searchOpen: boolean) => update({ searchOpen });
  return { ...state, result, setSearchOpen, acceptSearchFile, runSearchByImage, exitSearch, changeHits };
}

async function search(filePath: string): Promise<ImageSearchResult | null> {
  const gallery = useGalleryStore.getState();
  const { storeId, ...scope } = scopeQuery(gallery.nav);
  if (!filePath || storeId === undefined) return null;

  return invoke("images:search-by-image", {
    filePath,
    storeId,
    ...scope,
    ...statusAndTimeQuery(gallery),
    // A partner searches its own copy of the library, which has none of the host's labels.
    ...(!isPartnerMachine() && labelQuery(gallery)),
    limit: MAX_HITS,
    minSimilarity: MIN_SIMILARITY,
  });
}

function describeResult({ items, scoped }: ImageSearchResult): string {
  if (items.length > 0) return `找到 ${items.length} 张相似图片`;
  return `未找到相似度 ≥ 20% 的图片（已在 ${formatCount(scoped)} 张中检索）`;
}
