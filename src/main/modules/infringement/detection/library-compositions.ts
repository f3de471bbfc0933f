import { availableParallelism } from "node:os";
import { computeCompositions } from "@main/services/hash";
import { runWorkerPool, type TaskContext } from "@main/services/task";
import { locatePicture } from "../library/moved-pictures";
import * as riskStore from "../risk-store";

/** Gives each entry, once, the compositions of its picture. One that cannot be read is tried again next time. */
export async function updateLibraryCompositions(ctx: TaskContext): Promise<void> {
  const pending = riskStore.listEntriesWithoutCompositions();
  await runWorkerPool(availableParallelism(), pending, async (entry, index) => {
    ctx.throwIfCancelled();
    const path = await locatePicture(entry);
    if (!path) return;
    ctx.progress(index, pending.length, `正在准备风险库 ${index + 1}/${pending.length}`);
    const compositions = await computeCompositions(path).catch(() => null);
    if (compositions) riskStore.putCompositions(entry.id, compositions);
  });
}
