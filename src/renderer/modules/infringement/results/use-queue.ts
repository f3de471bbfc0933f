import type { InfringementResultItem, InfringementReview } from "@shared/types";
import { useMemo, useRef, useState } from "react";
import type { ResultActions } from "./actions";
import { awaitsReview, countReviewed } from "./rules";

export type Queue = ReturnType<typeof useQueue>;

interface Sent {
  sha256: string;
  review: InfringementReview;
}

/**
 * A decided image leaves at once, and not with the answer half a second later: the next key is meant for the
 * next image. After a failure it is back.
 */
export function useQueue(listed: InfringementResultItem[], onReview: ResultActions["onReview"]) {
  const [sent, setSent] = useState<Sent[]>([]);
  const sorted = useMemo(() => withSent(listed, sent), [listed, sent]);
  const items = useMemo(() => sorted.filter(awaitsReview), [sorted]);
  // The position counts where the image has left. By itself it would lead to another one whenever one returns.
  const [wanted, setWanted] = useState({ path: "", position: 0 });
  const decisions = useRef<{ sha256: string; path: string }[]>([]);

  const within = (index: number) => Math.max(0, Math.min(items.length - 1, index));
  const found = items.findIndex(({ path }) => path === wanted.path);
  const position = found === -1 ? within(wanted.position) : found;
  const inFocus = items[position];

  async function send(sha256: string, review: InfringementReview): Promise<void> {
    const request = { sha256, review };
    setSent((requests) => [...requests, request]);
    await onReview(sha256, review);
    setSent((requests) => requests.filter((other) => other !== request));
  }

  function decide(review: InfringementReview): void {
    if (!inFocus) return;
    const { sha256, path } = inFocus;
    decisions.current = [...decisions.current.filter((made) => made.sha256 !== sha256), { sha256, path }];
    setWanted({ path: items[position + 1]?.path ?? "", position });
    void send(sha256, review);
  }

  /** Of the latest decision made here: the image in focus is always one that has no review to undo. */
  function undo(): void {
    const latest = decisions.current.pop();
    if (!latest) return;
    setWanted({ path: latest.path, position });
    void send(latest.sha256, "unreviewed");
  }

  function move(step: number): void {
    const next = within(position + step);
    setWanted({ path: items[next]?.path ?? "", position: next });
  }

  return {
    length: items.length,
    reviewedCount: countReviewed(sorted),
    position,
    inFocus,
    move,
    decide,
    undo,
  };
}

/** As the images will be once the reviews on their way are recorded. */
function withSent(items: InfringementResultItem[], sent: Sent[]): InfringementResultItem[] {
  if (sent.length === 0) return items;
  const reviews = new Map(sent.map(({ sha256, review }) => [sha256, review]));
  return items.map((item) => ({ ...item, review: reviews.get(item.sha256) ?? item.review }));
}
