import { ImportTask, VECTOR_FAILED } from "@main/modules/import";
import { assertLocalLibrary } from "@main/services/connection-state";
import { taskManager } from "@main/services/task";
import type { ImportParams } from "@shared/types";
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
    const { total, imported, replaced, skippedDuplicate, cancelled, failed } = await context.follow(
      taskManager.submit(new ImportTask(params)),
    );
    leaveBehind(
      context,
      failed.filter(({ error }) => !error.startsWith(VECTOR_FAILED)),
    );
    const archived = imported + replaced;
    // An import that is cancelled while it copies ends as finished, with what it has archived so far.
    if (cancelled) throw new Error(`已取消：入库 ${archived} 张，其余 ${cancelled} 张没有入库`);
    // No later node would notice, and the run would read as done.
    if (archived === 0 && failed.length === total) {
      throw new Error(`全部 ${total} 张入库失败：${failed[0]?.error}`);
    }
    const known = skippedDuplicate > 0 ? `，${skippedDuplicate} 张已在图库中` : "";
    context.setStats(`入库 ${archived} 张${known}`);
  },
};
