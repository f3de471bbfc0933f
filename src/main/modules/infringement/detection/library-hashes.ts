import { availableParallelism } from "node:os";
import { computeGroundPHash, phashToHex } from "@main/services/hash";
import { runWorkerPool, type TaskContext } from "@main/services/task";
import { locatePicture } from "../moved-pictures";
import { riskStore } from "../risk-store";

/** Gives each entry, once, the hash of its picture on its ground. One that cannot be read is tried again next time. */
export async function updateLibraryHashes(ctx: TaskContext): Promise<void> {
  const pending = riskStore.listEntriesWithoutGroundPHash();
  await runWorkerPool(availableParallelism(), pending, async (entry, index) => {
    ctx.throwIfCancelled();
    const path = await locatePicture(entry);
    if (!path) return;
    ctx.progress(index, pending.length, `更新风险库哈希 ${index + 1}/${pending.length}`);
    const phash = await computeGroundPHash(path).then(
      (onGround) => (onGround === null ? entry.phash : phashToHex(onGround)),
      () => null,
    );
    if (phash) riskStore.putGroundPHash(entry.id, phash);
  });
}
