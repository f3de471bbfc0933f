/*
 * Runs the inventory as a task and hands on what it found. Submitting checks for a local library,
 * then the task scans, keeps the report for a later applyResolutions call, and has the codes of
 * the unregistered files remembered before it returns.
 */
import { assertLocalLibrary } from "@main/services/connection-state";
import { logInfo } from "@main/services/logger";
import { namingService } from "@main/services/naming";
import { type Task, type TaskContext, taskManager } from "@main/services/task";
import { rememberFilelessCodes } from "@main/services/used-codes";
import type { SyncReport } from "@shared/types";
import { syncService } from "./sync-service";

export class SyncTask implements Task<SyncReport> {
  readonly type = "sync";

  async run(ctx: TaskContext): Promise<SyncReport> {
    logInfo("MAIN", "[sync] 开始全量盘点");
    const startedAt = Date.now();
    const report = await syncService.fullScan(ctx);
    // applyResolutions looks up the moved designs in this report. A scan that throws does not get
    // here, so the previous report stays.
    syncService.lastReport = report;

    const { missing, unregistered, moved, nonStandard } = report;
    // Of the found files, those that keep their codes must not lose them to those that get new ones.
    rememberFilelessCodes(unregistered.map(({ parsed }) => namingService.build(parsed)));
    const counts = `丢失 ${missing.length} 未登记 ${unregistered.length} 移动 ${moved.length} 非规范 ${nonStandard.length}`;
    logInfo("MAIN", `[sync] 盘点完成 耗时 ${Date.now() - startedAt}ms ${counts}`);
    return report;
  }
}

export function submitSyncTask(): { taskId: string } {
  // A refusal here reaches the caller before a task exists; fullScan asks again when the task
  // runs.
  assertLocalLibrary();
  const { taskId } = taskManager.submit(new SyncTask());
  return { taskId };
}
