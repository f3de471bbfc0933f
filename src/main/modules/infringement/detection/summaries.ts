// A summary is stored when its check ends, and the reviews come afterwards.

import { taskManager } from "@main/services/task";
import type { InfringementSummary } from "@shared/types";
import { riskStore } from "../risk-store";

export function lastSummary(): InfringementSummary | null {
  return withCurrentReviews(taskManager.lastFinishedSummary("infringement"));
}

export function summaryOfBatch(batchId: string): InfringementSummary | null {
  return withCurrentReviews(riskStore.getDetectionBatch(batchId));
}

function withCurrentReviews(summary: InfringementSummary | null): InfringementSummary | null {
  if (!summary || !Array.isArray(summary.items)) return null;
  const items = summary.items.map((item) => ({ ...item, review: riskStore.getReview(item.sha256) }));
  return { ...summary, items };
}
