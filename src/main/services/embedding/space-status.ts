import { holdsHostCopy } from "@main/services/connection-state";
import { taskManager } from "@main/services/task";
import { AppError } from "@shared/errors";
import type { VectorSpaceStatus } from "@shared/types";
import { embeddingService } from "./service";
import { forgetOtherSpecVersion, getStoredSpace, getStoredSpecVersion } from "./spec-version";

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

/**
 * Refuses to compare pictures while the library has vectors of two models: a design would not resemble its own
 * file. A library that never said which model made its vectors is taken at its word until another is chosen.
 */
export function assertVectorsAgree(): void {
  if (holdsHostCopy()) return;
  const { rebuildTaskId } = getVectorSpaceStatus();
  if (getStoredSpace()?.specVersion !== "") return;
  throw new AppError(
    "E_EMBED_UNAVAILABLE",
    rebuildTaskId
      ? "更换识别组件后，图库正在重新识别，完成后才能比对图片"
      : "更换识别组件后，图库还没有全部重新识别，暂时不能比对图片。重新打开软件会自动继续，做一次「图库去重」也会补完",
    // Each opened design asks for suggestions.
    { quietLog: true },
  );
}
