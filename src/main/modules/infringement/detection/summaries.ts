// A summary is stored when its check ends, and the reviews come afterwards.

import { taskManager } from "@main/services/task";
import type { InfringementResultItem, InfringementSummary } from "@shared/types";
import { riskStore } from "../risk-store";
import { judgeAnswersAnew } from "./cloud-evidence";
import { countItems, includesCloud } from "./rules";

export function lastSummary(): InfringementSummary | null {
  return withCurrentReviews(taskManager.lastFinishedSummary("infringement"));
}

export function summaryOfBatch(batchId: string): InfringementSummary | null {
  return withCurrentReviews(riskStore.getDetectionBatch(batchId));
}

function withCurrentReviews(summary: InfringementSummary | null): InfringementSummary | null {
  if (!summary || !Array.isArray(summary.items)) return null;
  const items = summary.items.map((item) => ({
    ...withoutWrongAllClear(item),
    review: riskStore.getReview(item.sha256),
  }));
  return { ...summary, ...countItems(items), items };
}

/** A past check can still be exported, and an earlier version may have misread the cloud's answer in it. */
function withoutWrongAllClear(item: InfringementResultItem): InfringementResultItem {
  if (item.conclusion !== "none" || !includesCloud(item.coverage)) return item;
  const cloudRaw = riskStore.getCloudAnswers(item.sha256);
  const { cloudRaw: _answers, ...judged } = judgeAnswersAnew({ ...item, cloudRaw });
  return judged;
}
