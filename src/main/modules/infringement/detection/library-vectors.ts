import { embeddingService, type VectorSpace } from "@main/services/embedding";
import { logWarn } from "@main/services/logger";
import { runWorkerPool, type TaskContext } from "@main/services/task";
import { errorMessage, isDiskFull } from "@shared/errors";
import { locatePicture } from "../library/moved-pictures";
import { giveVector } from "../library/risk-images";
import * as riskStore from "../risk-store";

const WORKERS = 2;

/**
 * Gives the risk library the vectors of the loaded model, which may have been installed or changed since the
 * entries were made. Answers the model's space, or null without a model.
 */
export async function updateLibraryVectors(ctx: TaskContext): Promise<VectorSpace | null> {
  const space = await embeddingService.loadedSpace();
  if (!space) return null;
  riskStore.adoptVectorSpace(space);

  const pending = riskStore.listEntriesWithoutVector();
  let isModelBroken = false;
  await runWorkerPool(WORKERS, pending, async (entry, index) => {
    ctx.throwIfCancelled();
    const { id } = entry;
    const imagePath = !isModelBroken && (await locatePicture(entry));
    if (!imagePath) return;
    ctx.progress(index, pending.length, `正在准备风险库 ${index + 1}/${pending.length}`);
    try {
      await giveVector(id, imagePath);
    } catch (error) {
      // A cloud would be paid for each vector that is then lost.
      if (isDiskFull(error)) throw error;
      logWarn("MAIN", `[infringement] 条目 ${id} 向量待补：${errorMessage(error)}`);
      // A cloud model that does not answer would otherwise be waited for once per entry.
      await embeddingService.assertModelWorks().catch(() => {
        isModelBroken = true;
      });
    }
  });
  return space;
}
