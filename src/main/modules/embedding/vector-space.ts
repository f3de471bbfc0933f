import { holdsHostCopy } from "@main/services/connection-state";
import { embeddingService, forgetOtherSpecVersion, getStoredSpecVersion } from "@main/services/embedding";
import { logInfo } from "@main/services/logger";
import { taskManager } from "@main/services/task";
import type { VectorSpaceStatus } from "@shared/types";
import { RebuildVectorsTask } from "./rebuild";

/** Once the vectors have been found stale they stay so until a rebuild ends, whichever model is chosen next. */
export function getVectorSpaceStatus(): VectorSpaceStatus {
  const specVersion = embeddingService.getSpecVersion();
  const storedSpecVersion = getStoredSpecVersion();
  const stale = embeddingService.getCapability().available && storedSpecVersion !== specVersion;
  if (stale) forgetOtherSpecVersion(specVersion);

  const rebuild = taskManager
    .list()
    .find(({ type, status }) => type === "rebuild-vectors" && status === "running");
  return { stale, specVersion, storedSpecVersion, rebuildTaskId: rebuild?.taskId ?? null };
}

/** `reason` is for the log. */
export function autoRebuildIfStale(reason: string): { started: boolean; taskId: string | null } {
  const { stale, specVersion, storedSpecVersion, rebuildTaskId } = getVectorSpaceStatus();
  if (!stale || holdsHostCopy()) return { started: false, taskId: null };
  if (rebuildTaskId) {
    logInfo("MAIN", `[embedding] ${reason}：已有重建任务进行中（${rebuildTaskId}），不重复提交`);
    return { started: false, taskId: rebuildTaskId };
  }

  const { taskId } = taskManager.submit(new RebuildVectorsTask());
  const change = `${storedSpecVersion ?? "(空)"} → ${specVersion}`;
  logInfo("MAIN", `[embedding] ${reason}：图库向量规格 ${change}，已自动提交全量重建 ${taskId}`);
  return { started: true, taskId };
}
