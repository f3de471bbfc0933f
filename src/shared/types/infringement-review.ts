import type { DatabaseTime } from "./common";
import type { InfringementFinding, InfringementReview } from "./infringement";

/** "recheck": a check has put a verdict in doubt. "workflow" and "undo" are reserved. */
export type InfringementReviewSource = "single" | "batch" | "group" | "recheck" | "workflow" | "undo";

export interface InfringementReviewRequest {
  sha256: string | string[];
  /** "unreviewed" undoes the latest event of each hash. */
  review: InfringementReview;
  /** Default "single" for one hash, "batch" for several. */
  source?: InfringementReviewSource;
  /** Whether "risk" turns the image's cloud findings into risk entries; default true. */
  addToLibrary?: boolean;
}

/** Writes one event for the group and one per image. */
export interface InfringementGroupReviewRequest {
  groupKey: string;
  sha256: string[];
  review: Exclude<InfringementReview, "unreviewed">;
  source?: InfringementReviewSource;
  /** As in `InfringementReviewRequest`. */
  addToLibrary?: boolean;
}

export type InfringementGroupUndoRequest = Pick<InfringementGroupReviewRequest, "groupKey" | "sha256">;

export interface InfringementReviewResult {
  /** Events written, or undone. */
  events: number;
  groupEventId: number | null;
  /** Risk entries created from confirmed risks. */
  addedEntries: number;
  /** Negative samples written from images confirmed safe. */
  negativeSamples: number;
}

/** One change of a review, kept so that it can be undone with all that it added to the risk library. */
export interface InfringementReviewEvent {
  id: number;
  /** "group:{group key}" for a group's own event. */
  sha256: string;
  oldReview: InfringementReview;
  newReview: InfringementReview;
  source: InfringementReviewSource;
  groupKey: string | null;
  /** The image's primary finding at the time. */
  finding: InfringementFinding | null;
  createdAt: DatabaseTime;
  undoneAt: DatabaseTime | null;
}
