// What replacing, deleting and exporting have in common.

import { assertOwnRecords } from "@main/services/connection-state";
import { libraryService, takeOutOfTrash } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";

/**
 * Exclusive writes wait for tasks but not for one another. Replacements and deletions take turns here, or
 * the slower of two could leave its vector and thumbnail on the other one's picture.
 */
export const inTurn = limitConcurrency(1);

/** Under the path of a host's record, this machine may keep another design. */
export async function requireRoot(): Promise<string> {
  assertOwnRecords();
  if (!libraryService.isConfigured()) throw new Error("未配置图库文件夹");
  return libraryService.existingRoot();
}

/** Undoes a move into the trash. After a failure the file is still there, with its sidecar. */
export function restoreArchivedFile(trashPath: string, originalAbs: string): boolean {
  try {
    takeOutOfTrash(trashPath, originalAbs);
    return true;
  } catch (error) {
    logWarn("MAIN", `[gallery] 回收站文件还原失败 ${trashPath}: ${errorMessage(error)}`);
    return false;
  }
}
