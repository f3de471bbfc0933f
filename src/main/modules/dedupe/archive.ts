// The archived images with which new ones would compete, made ready to be compared.
import { computePendingVectors, rebuildGalleryVectors } from "@main/modules/embedding";
import { embeddingService, getStoredSpecVersion } from "@main/services/embedding";
import { logWarn } from "@main/services/logger";
import { TaskCancelledError, type TaskContext } from "@main/services/task";
import { errorMessage } from "@shared/errors";
import { makePause } from "./pace";
import { dedupeRepository, type GalleryCandidateRow, type GalleryTarget } from "./repository";

export interface SpecOutcome {
  rebuilt: number;
  failed: number;
}

/** By image id. */
export type Candidates = ReadonlyMap<number, GalleryCandidateRow>;

export async function readCandidates(target: GalleryTarget, ctx: TaskContext): Promise<Candidates> {
  const pause = makePause(() => ctx.throwIfCancelled());
  const candidates = new Map<number, GalleryCandidateRow>();
  for (const rows of dedupeRepository.listGalleryCandidates(target)) {
    for (const row of rows) candidates.set(row.id, row);
    await pause();
  }
  return candidates;
}

/** Vectors of two models cannot be compared, so those of an earlier one are computed anew. */
export async function ensureGalleryVectorSpec(ctx: TaskContext): Promise<SpecOutcome> {
  if (isGalleryVectorSpecCurrent()) return { rebuilt: 0, failed: 0 };
  const { rebuilt, failed } = await rebuildGalleryVectors(ctx, false);
  return { rebuilt, failed };
}

export function isGalleryVectorSpecCurrent(): boolean {
  return getStoredSpecVersion() === embeddingService.getSpecVersion();
}

/** For designs that were archived without a model. What is still missing afterwards, the result names. */
export async function completeVectors(candidates: Candidates, ctx: TaskContext): Promise<void> {
  try {
    await computePendingVectors(ctx, candidates);
  } catch (error) {
    if (error instanceof TaskCancelledError) throw error;
    logWarn("MAIN", `[dedupe] 图库中待识别的图片未能补齐：${errorMessage(error)}`);
  }
}
