import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure, toastSuccess } from "@renderer/stores/toast-store";
import type { RiskEntry, RiskListQuery } from "@shared/types";
import { useCallback, useEffect, useState } from "react";

export const RISK_PAGE_SIZE = 50;
const SEARCH_WAIT_MS = 300;

export type Entries = ReturnType<typeof useEntries>;
export type EntryFilter = Pick<RiskListQuery, "search" | "source" | "category" | "kind">;

/** One page of the risk library. Reviews on the other tab add entries, so it is read again with the tab. */
export function useEntries(isTabShown: boolean) {
  const [searchText, setSearchText] = useState("");
  const [{ filter, offset }, setQuery] = useState<{ filter: EntryFilter; offset: number }>({
    filter: {},
    offset: 0,
  });
  const request = useCallback(
    () => invoke("risk:list", { ...filter, offset, limit: RISK_PAGE_SIZE }),
    [filter, offset],
  );
  const {
    data: page,
    failed,
    reload,
  } = useQuery(request, {
    revision: isTabShown,
    keepsLast: true,
    onError: toastFailure,
  });

  const changeFilter = useCallback(
    (change: EntryFilter) => setQuery((query) => ({ filter: { ...query.filter, ...change }, offset: 0 })),
    [],
  );
  const search = searchText.trim() || undefined;
  useEffect(() => {
    if (search === filter.search) return;
    const timer = setTimeout(() => changeFilter({ search }), SEARCH_WAIT_MS);
    return () => clearTimeout(timer);
  }, [search, filter.search, changeFilter]);

  const setOffset = (next: number) => setQuery({ filter, offset: next });
  // The last page's entries were deleted or rolled back.
  if (page && offset > 0 && offset >= page.total) setOffset(offset - RISK_PAGE_SIZE);

  return {
    page,
    failed,
    reload,
    offset,
    setOffset,
    searchText,
    setSearchText,
    filter,
    changeFilter,
    isFiltered: Object.values(filter).some(Boolean),
    clearFilter(): void {
      setSearchText("");
      setQuery({ filter: {}, offset: 0 });
    },
    actions: createActions(reload),
  };
}

function createActions(reload: () => Promise<unknown>) {
  const change = (request: Promise<unknown>, notice: string) =>
    attempt(async () => {
      await request;
      toastSuccess(notice);
      await reload();
    });

  return {
    switchEnabled: ({ id, enabled }: RiskEntry) =>
      change(
        invoke("risk:update", { ids: [id], enabled: !enabled }),
        enabled ? "已停用（不再参与比对）" : "已启用",
      ),
    switchDemoted: ({ id, demoted }: RiskEntry) =>
      change(
        invoke("risk:update", { ids: [id], demoted: !demoted }),
        demoted ? "已取消降权" : "已降权（「侵权」按「疑似」处理，最高只到中风险）",
      ),
    delete: ({ id }: RiskEntry) => change(invoke("risk:delete", { ids: [id] }), "已删除"),
  };
}
