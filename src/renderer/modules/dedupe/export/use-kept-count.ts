/*
 * Counts the kept images with `collectKeptFiles`, leaving out those decided as "EXCLUDE". Without
 * a result the count is 0, and it is worked out again only when the result or the decisions
 * change.
 */
import { collectKeptFiles } from "@shared/dedupe";
import { useMemo } from "react";
import { filenamesDecided } from "../store/decisions";
import { useReviewStore } from "../store/review-store";

/** How many images an export would copy now. */
export function useKeptCount(): number {
  const result = useReviewStore((state) => state.result);
  const decisions = useReviewStore((state) => state.decisions);
  return useMemo(
    () =>
      result ? collectKeptFiles(result, filenamesDecided(result.groups, decisions, "EXCLUDE")).length : 0,
    [result, decisions],
  );
}
