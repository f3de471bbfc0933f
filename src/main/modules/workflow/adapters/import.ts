import { ImportTask, VECTOR_FAILED } from "@main/modules/import";
import { assertLocalLibrary } from "@main/services/connection-state";
import { TaskCancelledError, taskManager } from "@main/services/task";
import type { ImportParams, ImportSummary } from "@shared/types";
import { leaveBehind, type NodeAdapter, requireImages } from "./adapter";

export const importAdapter: NodeAdapter = {
  async run(context) {
    const { inputDir, config } = context;
    const { storeId, categoryId, groupId, batchReplace = false }: Partial<ImportParams> = config;
    if (!storeId || !categoryId || !groupId)
      throw new Error("入库节点需要配置 storeId / categoryId / groupId");
    assertLocalLibrary();
    await requireImages(context);

    const params = { folder: inputDir, storeId, categoryId, groupId, batchReplace };
    const { total, imported, replaced, failed } = await importWhole(params);
    leaveBehind(
      context,
      failed.filter(({ error }) => !error.startsWith(VECTOR_FAILED)),
    );
    // No later node would notice, and the run would read as done.
    if (imported + replaced === 0 && failed.length === total) {
      throw new Error(`全部 ${total} 张入库失败：${failed[0]?.error}`);
    }
  },
};

/** An import that is cancelled while it copies ends as finished, with what it has archived so far. */
async function importWhole(params: ImportParams): Promise<ImportSummary> {
  const task = new ImportTask(params);
  let wasCancelled = false;
  const summary = await taskManager.submit({
    type: task.type,
    run: (ctx) =>
      task.run(ctx).finally(() => {
        wasCancelled = ctx.isCancelled();
      }),
  }).promise;
  if (wasCancelled) throw new TaskCancelledError();
  return summary;
}
