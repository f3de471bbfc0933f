import { collectInSlices } from "@main/lib/time-slice";
import { galleryRepository, type ImageBasic } from "@main/modules/gallery";
import { assertLocalLibrary } from "@main/services/connection-state";
import { dbService } from "@main/services/db";
import { embeddingService, forgetOtherSpecVersion, storeSpecVersion } from "@main/services/embedding";
import { ingestRepository } from "@main/services/ingest";
import { assertRootExists, libraryService, resolveLibraryFile } from "@main/services/library";
import { logInfo, logWarn } from "@main/services/logger";
import type { Task, TaskContext } from "@main/services/task";
import { vectorStore } from "@main/services/vector";
import { errorMessage } from "@shared/errors";

const EMBED_BATCH = 8;

export interface RebuildVectorsResult {
  rebuilt: number;
  /** Images left pending. */
  failed: number;
  total: number;
  specVersion: string;
}

export class RebuildVectorsTask implements Task<RebuildVectorsResult> {
  readonly type = "rebuild-vectors";

  run(ctx: TaskContext): Promise<RebuildVectorsResult> {
    return rebuildGalleryVectors(ctx, true);
  }
}

/**
 * Computes the library's vectors anew; without `includePending`, only those of images that have one.
 * When the user chooses another model meanwhile, the run ends with the library still stale.
 */
export async function rebuildGalleryVectors(
  ctx: TaskContext,
  includePending: boolean,
): Promise<RebuildVectorsResult> {
  assertCanEmbedLibrary();
  const target = embeddingService.getSpecVersion();
  forgetOtherSpecVersion(target);

  const images = await listImagesToRebuild(includePending);
  const total = images.length;
  if (total === 0) {
    storeSpecVersion(target);
    return { rebuilt: 0, failed: 0, total, specVersion: target };
  }

  const run = new RebuildRun(target, libraryService.existingRoot());
  logInfo("MAIN", `[embedding] 开始全量重建图库向量 → ${target}，共 ${total} 张`);
  ctx.progress(0, total, "准备重建图库向量…");
  for (let start = 0; start < total; start += EMBED_BATCH) {
    ctx.throwIfCancelled();
    await run.rebuildBatch(images.slice(start, start + EMBED_BATCH), ctx);
    const done = run.rebuilt + run.failed;
    ctx.progress(done, total, `重建图库向量 ${done}/${total}`);
  }

  run.finish();
  return { rebuilt: run.rebuilt, failed: run.failed, total, specVersion: target };
}

function assertCanEmbedLibrary(): void {
  assertLocalLibrary();
  if (!embeddingService.getCapability().available) {
    throw new Error("嵌入模型不可用，无法重建图库向量；请先在设置中完成模型配置");
  }
}

async function listImagesToRebuild(includePending: boolean): Promise<ImageBasic[]> {
  if (!includePending && vectorStore.count() === 0) return [];
  const images = await collectInSlices(galleryRepository.listAllImagesBasic());
  return images.filter(({ vectorStatus }) => includePending || vectorStatus === "ok");
}

class RebuildRun {
  rebuilt = 0;
  failed = 0;
  private metOtherModel = false;

  constructor(
    private readonly target: string,
    private readonly root: string,
  ) {}

  async rebuildBatch(batch: ImageBasic[], ctx: TaskContext): Promise<void> {
    try {
      await this.embedAndStore(batch);
    } catch {
      // One bad file fails its whole batch; alone, each shows whether it was the one.
      for (const image of batch) {
        // Against a cloud service that does not answer, each of these waits out its time limit.
        ctx.throwIfCancelled();
        await this.embedAndStore([image]).catch((error) => this.leavePending(image, error));
      }
    }
  }

  finish(): void {
    const { target, rebuilt, failed } = this;
    if (this.metOtherModel || embeddingService.getSpecVersion() !== target) {
      logWarn("MAIN", `[embedding] 重建期间嵌入模型已变更，未写入规格 ${target}，图库向量仍需重建`);
    } else {
      storeSpecVersion(target);
      logInfo(
        "MAIN",
        `[embedding] 图库向量重建完成：成功 ${rebuilt}，失败转 pending ${failed}，规格 ${target}`,
      );
    }
    if (failed > 0) logWarn("MAIN", `[embedding] ${failed} 张向量重建失败已转待计算，可由同步盘点补齐`);
  }

  private async embedAndStore(images: ImageBasic[]): Promise<void> {
    const paths = images.map(({ filePath }) => this.absPathOf(filePath));
    const { vectors, specVersion } = await embeddingService.embedFilesWithVersion(paths);
    if (specVersion !== this.target) this.metOtherModel = true;

    assertLocalLibrary();
    dbService.transaction(() => {
      for (const [index, { id }] of images.entries()) {
        const vector = vectors[index];
        if (!vector) throw new Error("模型没有返回这张图片的向量");
        ingestRepository.saveVector(id, vector);
      }
    });
    this.rebuilt += images.length;
  }

  private absPathOf(filePath: string): string {
    const path = resolveLibraryFile(this.root, filePath);
    if (!path) throw new Error(`文件路径不在图库内：${filePath}`);
    return path;
  }

  private leavePending({ id }: ImageBasic, error: unknown): void {
    // When the drive or the model has gone, the image is not at fault, and all the rest would follow it.
    assertRootExists(this.root);
    assertCanEmbedLibrary();

    dbService.transaction(() => {
      vectorStore.remove(id);
      ingestRepository.setVectorStatus(id, "pending");
    });
    this.failed++;
    logWarn("MAIN", `[embedding] 向量重建失败 id=${id}：${errorMessage(error)}`);
  }
}
