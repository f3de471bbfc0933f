import { connectionState, holdsHostCopy } from "@main/services/connection-state";
import { getStoredSpace, getVectorSpaceStatus, withdrawSpecVersion } from "@main/services/embedding";
import { logInfo } from "@main/services/logger";
import { taskManager } from "@main/services/task";
import { RebuildVectorsTask } from "./rebuild";

/** `reason` is for the log. */
export function autoRebuildIfStale(reason: string): { started: boolean; taskId: string | null } {
  const { stale, specVersion, storedSpecVersion, rebuildTaskId } = getVectorSpaceStatus();
  if (!stale || holdsHostCopy()) return { started: false, taskId: null };
  if (rebuildTaskId) {
    logInfo("MAIN", `[embedding] ${reason}：已有重建任务进行中（${rebuildTaskId}），不重复提交`);
    return { started: false, taskId: rebuildTaskId };
  }

  // Also of a library that never said which model made its vectors: it was another one.
  withdrawSpecVersion();
  const { taskId } = taskManager.submit(new RebuildVectorsTask(false));
  const change = `${storedSpecVersion ?? "(空)"} → ${specVersion}`;
  logInfo("MAIN", `[embedding] ${reason}：图库向量规格 ${change}，已自动提交全量重建 ${taskId}`);
  return { started: true, taskId };
}

/** For the start, and for leaving a host: takes up a rebuild that was cancelled or cut off. */
export function resumeRebuild(): void {
  const isUnfinished = getStoredSpace()?.specVersion === "";
  // A partner is waiting for its host, and another computer may be writing the library.
  const isElsewhere = connectionState.current !== null || connectionState.libraryOpenOn !== null;
  if (isUnfinished && !isElsewhere) autoRebuildIfStale("继续上次未完成的识别");
}
