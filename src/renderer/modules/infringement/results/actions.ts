import type { InfringementResultItem, InfringementReview } from "@shared/types";

export type Verdict = Exclude<InfringementReview, "unreviewed">;

/** What the page does for the results screen. The screen never waits: it is handed a new summary. */
export interface ResultActions {
  /** "unreviewed" undoes the latest review of each image. Ends when the summary has it, or after a failure. */
  onReview(sha256: string | string[], review: InfringementReview): Promise<unknown>;
  onReviewGroup(groupKey: string, shas: string[], review: Verdict): void;
  onUndoGroup(groupKey: string, shas: string[]): void;
  onExport(format: "csv" | "json", items: InfringementResultItem[]): void;
  onExportImages(items: InfringementResultItem[], organizeByGroup: boolean): void;
}
