import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { useCallback, useEffect } from "react";

/** The newest runs, kept up with what becomes of them while they are shown. */
export function useRuns(limit: number) {
  const listRuns = useCallback(() => invoke("workflow:run-list", { limit }), [limit]);
  const isVisible = usePageVisible();
  const runs = useQuery(listRuns, { enabled: isVisible });
  const { reload } = runs;
  useEffect(() => {
    if (isVisible) return window.api.on("workflow:run-updated", () => void reload());
  }, [isVisible, reload]);
  return runs;
}
