// The batch that the tab shows, and the reviews of its images.

import { useLatest } from "@renderer/lib/hooks/use-latest";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { newestOnly } from "@renderer/lib/requests/newest";
import { toastError, toastInfo, toastSuccess } from "@renderer/stores/toast-store";
import type { InfringementReview, InfringementReviewResult, InfringementSummary } from "@shared/types";
import { useCallback, useEffect, useRef, useState } from "react";
import type { Verdict } from "../results/actions";
import { reviewNotice, withReview } from "./rules";

export type Results = ReturnType<typeof useResults>;

export function useResults(isTabShown: boolean, isDeciding: boolean, onEntriesAdded: () => void) {
  const [summary, setSummary] = useState<InfringementSummary | null>(null);
  const [showFull, setShowFull] = useState(false);
  const isReviewing = useLatest(isDeciding || (showFull && summary !== null));
  const [beginOpening] = useState(newestOnly);
  const reviewsRecorded = useRef(0);

  /** The latest batch unless one is named. Answers it, or null when there is none. */
  const showBatch = useCallback(
    async (batchId?: string) => {
      const isNewest = beginOpening();
      const batch = await fetchSummary(batchId);
      if (batch && isNewest()) setSummary(batch);
      return batch;
    },
    [beginOpening],
  );

  /** Opens the batch of the check that has just ended, but never in place of one that is being reviewed. */
  async function openFinished() {
    const batch = await fetchSummary();
    const isOpened = batch !== null && !isReviewing.current;
    if (isOpened) {
      beginOpening();
      setSummary(batch);
      setShowFull(true);
    }
    return { batch, isOpened };
  }

  const openBatch = (batchId: string) =>
    attempt(async () => {
      const isNewest = beginOpening();
      const batch = await invoke("infringement:batch", { batchId });
      if (!isNewest()) return;
      if (!batch) return toastError("该批次结果已不可用");
      setSummary(batch);
      setShowFull(true);
    });

  /** An undo returns to whatever review came before, which only the main process knows. */
  async function refreshSummary(): Promise<void> {
    if (!summary) return;
    const { batchId } = summary;
    const recordedBefore = reviewsRecorded.current;
    const fresh = await fetchSummary(batchId);
    // It may not know the reviews that were recorded while it was on its way.
    if (reviewsRecorded.current !== recordedBefore) return refreshSummary();
    setSummary((shown) => (fresh && shown?.batchId === batchId ? fresh : shown));
  }

  // On the other tab the design may have become a violation.
  const refresh = useLatest(refreshSummary);
  useEffect(() => {
    if (isTabShown) void refresh.current();
  }, [isTabShown, refresh]);

  function record(
    shas: string[],
    review: InfringementReview,
    notice: string,
    result: InfringementReviewResult,
  ): void {
    reviewsRecorded.current++;
    setSummary((shown) => shown && withReview(shown, shas, review));
    toastSuccess(reviewNotice(notice, result));
    if (result.addedEntries > 0) onEntriesAdded();
  }

  const reviews = {
    onReview: (sha256: string | string[], review: InfringementReview) =>
      attempt(async () => {
        const result = await invoke("infringement:review", { sha256, review });
        const shas = [sha256].flat();
        record(
          shas,
          review,
          shas.length > 1 ? `已批量记录 ${shas.length} 张的确认结果` : "已记录人工确认结果",
          result,
        );
        if (review === "unreviewed") await refreshSummary();
      }),
    onReviewGroup: (groupKey: string, shas: string[], review: Verdict) =>
      attempt(async () => {
        const result = await invoke("infringement:review-group", { groupKey, sha256: shas, review });
        record(shas, review, `整组已确认 ${shas.length} 张`, result);
      }),
    onUndoGroup: (groupKey: string, shas: string[]) =>
      attempt(async () => {
        const { undone } = await invoke("infringement:undo-group-review", { groupKey, sha256: shas });
        await refreshSummary();
        if (undone === 0) toastInfo("这些图片没有整组复核可撤销；逐张的确认请在「列表」里撤销");
        else toastSuccess("已撤销整组复核");
      }),
  };

  return {
    summary,
    showFull,
    setShowFull,
    showBatch,
    openFinished,
    openBatch,
    clear: () => setSummary(null),
    reviews,
  };
}

function fetchSummary(batchId?: string): Promise<InfringementSummary | null> {
  const request = batchId ? invoke("infringement:batch", { batchId }) : invoke("infringement:last-summary");
  return request.catch(() => null);
}
