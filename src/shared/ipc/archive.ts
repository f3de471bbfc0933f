/*
 * Types the requests for reusing images in another place, for the trash and for syncing the
 * library. A precheck reports before a reuse acts. The full scan answers with a task id at once,
 * not with its report.
 */
import type {
  ReusePrecheckResult,
  ReuseResult,
  SyncApplySummary,
  SyncReport,
  SyncResolutions,
  SyncStartupResult,
  TrashListQuery,
  TrashListResult,
  TrashPurgeResult,
  TrashRestoreResult,
} from "@shared/types";

export interface ArchiveChannels {
  "placements:precheck": {
    /**
     * The same shape as for the reuse, so a caller can narrow `imageIds` and keep the target as it
     * is.
     */
    args: [{ imageIds: number[]; storeId: number; categoryId: number; groupId: number }];
    result: ReusePrecheckResult;
  };
  /** Takes the ids that the user confirmed; the hard rules are applied again. */
  "placements:reuse": {
    args: [{ imageIds: number[]; storeId: number; categoryId: number; groupId: number }];
    result: ReuseResult;
  };

  "trash:list": { args: [TrashListQuery]; result: TrashListResult };
  "trash:restore": { args: [{ ids: string[] }]; result: TrashRestoreResult };
  "trash:purge": { args: [{ ids?: string[]; all?: boolean }]; result: TrashPurgeResult };

  "sync:startup-check": { args: []; result: SyncStartupResult };
  "sync:full-scan": { args: []; result: { taskId: string } };
  "sync:apply": { args: [SyncResolutions]; result: SyncApplySummary };
  "sync:last-report": { args: []; result: SyncReport | null };
}
