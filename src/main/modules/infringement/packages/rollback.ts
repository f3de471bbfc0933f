import { forEachInSlices } from "@main/lib/time-slice";
import { AppError } from "@shared/errors";
import type { IpcData } from "@shared/ipc";
import * as riskStore from "../risk-store";
import { isBeingImported } from "./import-task";

/**
 * Takes back what one import did; the pictures stay in the risk library's folder. It goes entry by entry, and
 * the batch is marked last: a roll-back that breaks off is completed by the next.
 */
export async function rollbackImportBatch(batchId: string): Promise<IpcData<"risk:rollback-batch">> {
  if (isBeingImported(batchId)) throw new AppError("E_TASK_RUNNING", "该批次仍在导入，请等它结束后再撤销");
  const result = { removed: 0, merged: 0 };
  const mergedBy = riskStore.mergingBatches(batchId);
  await forEachInSlices(riskStore.getBatchItems(batchId), ({ entryId, action }) => {
    const entry = riskStore.getById(entryId);
    if (action === "merged") result.merged++;

    // Also an entry that the batch only merged into may be its own by now, when its creator was rolled back.
    if (entry?.batchId === batchId) {
      if (riskStore.withdrawEntry(entry, batchId, mergedBy.get(entryId))) result.removed++;
    } else if (action === "merged") {
      riskStore.dropSnapshotsByBatch(entryId, batchId);
    }
  });
  riskStore.markBatchRolledBack(batchId);
  return result;
}
