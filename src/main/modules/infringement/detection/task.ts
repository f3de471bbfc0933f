/*
 * Checks a list of images for infringement as one task and stores the outcome as a single batch.
 * Settings are validated first, then the local library data is brought up to date, and only then
 * is the one Checker built that all workers share, since it takes the vector space from that
 * update. Its hits are read after the pool has finished. An image that fails is listed in the
 * summary, while a cancellation or a store failure is rethrown.
 */
import { availableParallelism } from "node:os";
import { basename } from "node:path";
import { settingsService } from "@main/services/settings";
import { runWorkerPool, type Task, type TaskContext } from "@main/services/task";
import { AppError, errorMessage } from "@shared/errors";
import type { InfringementParams, InfringementSummary } from "@shared/types";
import { AliyunGreenClient, hasAccessKey } from "../green";
import * as riskStore from "../risk-store";
import { Checker } from "./checker";
import type { Moderation } from "./cloud-evidence";
import { updateLibraryCompositions } from "./library-compositions";
import { updateLibraryVectors } from "./library-vectors";
import { countItems, coverageOf, includesCloud } from "./rules";

/** Their uploads share one line, and those under way at a cancellation are still paid for. */
const CLOUD_WORKERS = 3;

/** Marks designs and nothing more: no file is moved, blocked or changed. */
export class InfringementTask implements Task<InfringementSummary> {
  readonly type = "infringement";

  constructor(private readonly params: InfringementParams) {}

  async run(ctx: TaskContext): Promise<InfringementSummary> {
    const { paths, local, cloud: usesCloud } = this.params;
    if (paths.length === 0) throw new AppError("E_NO_SELECTED", "没有选择任何图片");
    if (!local && !usesCloud)
      throw new AppError("E_PARAM", "请至少开启「本地风险库比对」或「云端内容安全检测」");
    // Opened before any library work, so a missing key or an empty service list ends the run at
    // once.
    const cloud = usesCloud ? openCloud(this.params.cloudServices) : null;

    // Only a whole batch has a result.
    ctx.completed(0, paths.length);
    const scannedAt = new Date().toISOString();
    if (local) await updateLibraryCompositions(ctx);
    // Null when local comparison is off, and also when the update yields no vector space; the
    // count two lines down takes the latter as having no model.
    const vectorSpace = local ? await updateLibraryVectors(ctx) : null;
    const checker = new Checker(this.params, cloud, vectorSpace);
    const entriesWithoutVector = local ? countEntriesWithoutVector(vectorSpace !== null) : 0;
    const workers = cloud ? CLOUD_WORKERS : availableParallelism();
    const { items, failed } = await checkAll(checker, paths, workers, ctx);

    // One item with cloud coverage is enough for the batch to count as covered by the cloud.
    const isCloudCovered = items.some(({ coverage }) => includesCloud(coverage));
    const summary: InfringementSummary = {
      batchId: checker.batchId,
      total: paths.length,
      ...countItems(items),
      failed,
      coverage: coverageOf(checker.isLocallyCovered, isCloudCovered),
      localEntries: checker.localEntries,
      entriesWithoutVector,
      cloudServicesCalled: cloud?.services ?? [],
      riskLibraryRevision: checker.revision,
      items,
      scannedAt,
    };
    // Counted after the pool is through, so a run that throws before this adds no hits.
    riskStore.incrementHits(checker.hitEntryIds);
    riskStore.saveDetectionBatch(summary);
    ctx.completed(paths.length, paths.length);
    ctx.progress(paths.length, paths.length, "侵权检测完成");
    return summary;
  }
}

function openCloud(chosenServices: string[]): Moderation {
  const config = settingsService.getAll().infringementCloudConfig;
  if (!hasAccessKey(config)) {
    throw new AppError(
      "E_NO_TARGET",
      "云端检测已开启但未配置阿里云 AccessKey，请先到 设置 → 智能功能 → 侵权自检 配置",
    );
  }
  // The task's choice replaces the configured list and is not merged with it: ["a"] against a
  // configured ["a", "b"] gives ["a"].
  const services = chosenServices.length > 0 ? chosenServices : config.services;
  if (services.length === 0) throw new AppError("E_PARAM", "请至少勾选一个云端审核服务");
  return { client: new AliyunGreenClient(config, fetch), services };
}

/** Without a model the stored vectors are of no use either. */
function countEntriesWithoutVector(hasModel: boolean): number {
  if (hasModel) return riskStore.listEntriesWithoutVector().length;
  // Here each index entry that has an image counts as lacking a vector, whatever is stored for it.
  return riskStore.loadMatchIndex().filter(({ imagePath }) => imagePath).length;
}

async function checkAll(checker: Checker, paths: string[], workers: number, ctx: TaskContext) {
  const failed: InfringementSummary["failed"] = [];
  const results = await runWorkerPool(workers, paths, async (path, index) => {
    ctx.throwIfCancelled();
    const filename = basename(path);
    // After a cancellation an error says nothing about the image, so it must not be listed as
    // failed.
    const item = await checker.check(path).catch((error) => {
      ctx.throwIfCancelled();
      if (checker.storeFailure) throw checker.storeFailure;
      failed.push({ path, filename, error: errorMessage(error) });
      return null;
    });
    if (!ctx.isCancelled())
      ctx.progress(index + 1, paths.length, `侵权检测 ${index + 1}/${paths.length}：${filename}`);
    return item;
  });
  // Failed images left a null in the results, which is dropped here.
  return { items: results.filter((item) => item !== null), failed };
}
