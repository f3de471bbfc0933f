import { availableParallelism } from "node:os";
import { computeGroundPHashes } from "@main/services/hash";
import { runWorkerPool, type TaskContext } from "@main/services/task";
import { locatePicture } from "../library/moved-pictures";
import { riskStore } from "../risk-store";

/** Gives each entry, once, the hashes of its picture on a ground. One that cannot be read is tried again next time. */
export async function updateLibraryHashes(ctx: TaskContext): Promise<void> {
  const pending = riskStore.listEntriesWithoutGroundPHashes();
  await runWorkerPool(availableParallelism(), pending, async (entry, index) => {
    ctx.throwIfCancelled();
    const path = await locatePicture(entry);
    if (!path) return;
    ctx.progress(index, pending.length, `更新风险库哈希 ${index + 1}/${pending.length}`);
    const hashes = await computeGroundPHashes(path).catch(() => null);
    if (hashes) riskStore.putGroundPHashes(entry.id, hashes);
  });
}
