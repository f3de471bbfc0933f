import type { RemoveBgSummary } from "@shared/types";
import type { BatchMasks } from "./masks";

export interface FinishedBatch {
  summary: RemoveBgSummary;
  /** All of its inputs, the failed ones too. */
  paths: readonly string[];
  /** Closed when the next batch starts, whether or not that one finishes. */
  masks: BatchMasks;
  /** Every file that it has written, also by retuning, and for which input. */
  outputs: { outputName: string; maskIndex: number }[];
}

/** The newest batch that finished since the application started: its results can be retuned. */
export const removeBgModuleState: { lastBatch: FinishedBatch | null } = { lastBatch: null };
