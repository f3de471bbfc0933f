import type { InfringementResultItem, InfringementReview } from "@shared/types";
import { useMemo, useRef, useState } from "react";
import type { ResultActions } from "./actions";
import { awaitsReview, countReviewed } from "./rules";

export type Queue = ReturnType<typeof useQueue>;

/** A decided image leaves the queue with the next summary, and so the following one comes into focus. */
export function useQueue(sorted: InfringementResultItem[], onReview: ResultActions["onReview"]) {
  const items = useMemo(() => sorted.filter(awaitsReview), [sorted]);
  const [wantedPosition, setPosition] = useState(0);
  const decisions = useRef<{ sha256: string; position: number }[]>([]);

  const within = (index: number) => Math.max(0, Math.min(items.length - 1, index));
  const position = within(wantedPosition);
  const inFocus = items[position];

  function decide(review: InfringementReview): void {
    if (!inFocus) return;
    const { sha256 } = inFocus;
    decisions.current = [...decisions.current.filter((made) => made.sha256 !== sha256), { sha256, position }];
    setPosition(position);
    onReview(sha256, review);
  }

  /** Of the latest decision made here: the image in focus is always one that has no review to undo. */
  function undo(): void {
    const latest = decisions.current.pop();
    if (!latest) return;
    setPosition(latest.position);
    onReview(latest.sha256, "unreviewed");
  }

  return {
    length: items.length,
    reviewedCount: countReviewed(sorted),
    position,
    inFocus,
    move: (step: number) => setPosition(within(position + step)),
    decide,
    undo,
  };
}
