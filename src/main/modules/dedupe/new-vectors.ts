import { inBatches } from "@main/lib/in-batches";
import { workAhead } from "@main/lib/work-ahead";
import { CloudGivenUpError } from "@main/services/cloud";
import { embeddingService, isSameSpace, type VectorSpace } from "@main/services/embedding";
import type { TaskContext } from "@main/services/task";
import { errorMessage } from "@shared/errors";
import type { FileFailure } from "@shared/types";
import type { Digests } from "./exact-detector";
import type { FileMeta } from "./metadata";
import { dedupeService } from "./service";

const EMBED_BATCH = 8;
/**
 * While the model takes one batch and another waits for its largest picture, a third keeps the cores busy.
 * More would gain little, and a cancellation waits for all of them.
 */
const BATCHES_AT_ONCE = 3;

export interface ScannedVec {
  meta: FileMeta;
  vec: Float32Array;
  /** Of the model that made it. */
  space: VectorSpace;
  fromCache: boolean;
  sha?: string;
}

export interface NewVectors {
  /** Those from the cache come first. */
  vectors: ScannedVec[];
  failed: FileFailure[];
}

export async function embedNewImages(
  files: FileMeta[],
  digests: Digests,
  ctx: TaskContext,
): Promise<NewVectors> {
  const { hits, misses } = await askCache(files, digests);
  const outcome: NewVectors = { vectors: [...hits], failed: [] };
  let done = hits.length;
  ctx.progress(done, files.length, `已识别过 ${hits.length}/${files.length}`);

  const turns = workAhead(
    inBatches(misses, EMBED_BATCH),
    (batch) => embedBatch(batch, digests, ctx),
    batchesAtOnce(),
  );
  for await (const { item: batch, prepared } of turns) {
    const { vectors, failed } = await prepared;
    outcome.vectors.push(...vectors);
    outcome.failed.push(...failed);
    done += batch.length;
    ctx.progress(done, files.length, `识别 ${batch[0]?.filename} 等 ${batch.length} 张`);
  }
  return outcome;
}

/** The user may choose another model at any time, and vectors of two models cannot be compared. */
export async function areOfLoadedModel({ vectors }: NewVectors): Promise<boolean> {
  const loaded = await embeddingService.loadedSpace();
  return vectors.every(({ space }) => loaded && isSameSpace(space, loaded));
}

/** The images that a review carries into its next step are copies under other paths, with the same digests. */
export function cacheVectors(vectors: ScannedVec[]): void {
  for (const { sha, vec, space } of vectors) {
    if (sha) dedupeService.vectorCache.set(sha, { vec, space });
  }
}

async function askCache(files: FileMeta[], digests: Digests) {
  const space = await embeddingService.loadedSpace();
  const hits: ScannedVec[] = [];
  const misses: FileMeta[] = [];
  for (const meta of files) {
    const sha = digests.get(meta.path)?.sha256;
    const cached = sha ? dedupeService.vectorCache.get(sha) : undefined;
    if (cached && space && isSameSpace(cached.space, space))
      hits.push({ meta, ...cached, fromCache: true, sha });
    else misses.push(meta);
  }
  return { hits, misses };
}

/** A cloud service counts the requests that come at once. */
function batchesAtOnce(): number {
  return embeddingService.usesCloud() ? 1 : BATCHES_AT_ONCE;
}

/** Each picture by itself, so that a bad one costs its neighbours nothing: a cloud has been paid for theirs. */
async function embedBatch(batch: FileMeta[], digests: Digests, ctx: TaskContext): Promise<NewVectors> {
  ctx.throwIfCancelled();
  const settled = await Promise.allSettled(batch.map((meta) => embed(meta, digests)));
  const vectors = settled.flatMap((outcome) => (outcome.status === "fulfilled" ? [outcome.value] : []));
  // What has been paid for outlives a run that is cancelled or fails.
  if (embeddingService.usesCloud()) cacheVectors(vectors);
  ctx.throwIfCancelled();

  const failed: FileFailure[] = [];
  for (const [index, outcome] of settled.entries()) {
    if (outcome.status === "fulfilled") continue;
    if (outcome.reason instanceof CloudGivenUpError) throw outcome.reason;
    failed.push({ file: batch[index]?.filename ?? "", error: `无法比对：${errorMessage(outcome.reason)}` });
  }
  return { vectors, failed };
}

async function embed(meta: FileMeta, digests: Digests): Promise<ScannedVec> {
  const { vectors, ...space } = await embeddingService.embedFilesWithVersion([meta.path]);
  const [vec] = vectors;
  if (!vec) throw new Error("没能识别这张图片，请重试");
  return { meta, vec, space, fromCache: false, sha: digests.get(meta.path)?.sha256 };
}
