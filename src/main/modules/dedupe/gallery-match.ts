import { rebuildGalleryVectors } from "@main/modules/embedding";
import { embeddingService, getStoredSpecVersion } from "@main/services/embedding";
import { libraryService } from "@main/services/library";
import type { TaskContext } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { findAllSimilar, type VectorSearchResult, vectorStore } from "@main/services/vector";
import type { DedupeHit, DedupeHitGroup, DuplicateGroup } from "@shared/types";
import { buildGroup } from "./groups";
import type { FileMeta } from "./metadata";
import type { ScannedVec } from "./new-vectors";
import { makePause } from "./pace";
import { scoreItem } from "./recommendation";
import { dedupeRepository, type GalleryCandidateRow, type GalleryTarget } from "./repository";
import { groupVerdict, type JudgeConfig, judgeGalleryPlacements } from "./rules";

export interface GalleryConflict {
  group: DuplicateGroup;
  /** The same in the older form, which has the verdict. */
  hitGroup: DedupeHitGroup;
}

export interface SpecOutcome {
  rebuilt: number;
  failed: number;
}

type Candidates = Map<number, GalleryCandidateRow>;

/** Vectors of two models cannot be compared, so those of an earlier one are computed anew. */
export async function ensureGalleryVectorSpec(ctx: TaskContext): Promise<SpecOutcome> {
  if (isGalleryVectorSpecCurrent()) return { rebuilt: 0, failed: 0 };
  const { rebuilt, failed } = await rebuildGalleryVectors(ctx, false);
  return { rebuilt, failed };
}

export function isGalleryVectorSpecCurrent(): boolean {
  return getStoredSpecVersion() === embeddingService.getSpecVersion();
}

/** One conflict for each new image that resembles archived ones with which it would compete. */
export async function matchGallery(
  vectors: ScannedVec[],
  target: GalleryTarget,
  cfg: JudgeConfig,
  ctx: TaskContext,
): Promise<GalleryConflict[]> {
  const pause = makePause(() => ctx.throwIfCancelled());
  const candidates: Candidates = new Map();
  for (const rows of dedupeRepository.listGalleryCandidates(target)) {
    for (const row of rows) candidates.set(row.id, row);
    await pause();
  }

  const reportShare = progressReporter(vectors, ctx);
  const similar = await findAllSimilar(
    vectors.map(({ vec }) => vec),
    vectorStore.readSlices([...candidates.keys()]),
    cfg.gray,
    (done) => reportShare(done / candidates.size),
  );
  await reportShare(1);

  const conflicts: GalleryConflict[] = [];
  for (const [index, { meta }] of vectors.entries()) {
    await pause();
    const hits = describeHits(similar[index] ?? [], candidates);
    if (hits.length === 0) continue;
    conflicts.push({
      group: toGroup(conflicts.length, meta, hits, target),
      hitGroup: { file: meta.filename, path: meta.path, verdict: judgeHits(hits, target, cfg), hits },
    });
  }
  return conflicts;
}

/** All new images pass over the archive together; they are counted off as that pass advances. */
function progressReporter(vectors: ScannedVec[], ctx: TaskContext): (share: number) => Promise<void> {
  const pause = makePause(() => ctx.throwIfCancelled());
  let reported = 0;
  return async (share) => {
    await pause();
    for (const { meta } of vectors.slice(reported, Math.floor(share * vectors.length))) {
      ctx.progress(++reported, vectors.length, `图库比对 ${meta.filename}`);
      await pause();
    }
  };
}

function describeHits(similar: VectorSearchResult[], candidates: Candidates): DedupeHit[] {
  return similar
    .toSorted((a, b) => b.similarity - a.similarity)
    .flatMap(({ imageId, similarity }) => {
      const candidate = candidates.get(imageId);
      if (!candidate) return [];
      const { name, storeId, categoryId, storeCode, categoryCode, storeName, categoryName } = candidate;
      const thumbPath = thumbnailService.thumbPath(libraryService.root(), storeCode, categoryCode, name);
      return { imageId, name, thumbPath, similarity, storeId, categoryId, storeName, categoryName };
    });
}

function judgeHits(hits: DedupeHit[], target: GalleryTarget, cfg: JudgeConfig): DedupeHitGroup["verdict"] {
  const placedIn = dedupeRepository.listPlacementStoreIds(hits.map(({ imageId }) => imageId));
  const verdicts = hits.map(({ imageId, storeId, similarity }) =>
    judgeGalleryPlacements(similarity, placedIn.get(imageId) ?? [storeId], target, cfg),
  );
  return groupVerdict(verdicts) === "block" ? "block" : "review";
}

function toGroup(index: number, meta: FileMeta, hits: DedupeHit[], target: GalleryTarget): DuplicateGroup {
  const newImage = { ...meta, similarity: hits[0]?.similarity ?? 0, recommendationScore: scoreItem(meta) };
  return {
    ...buildGroup("gallery", index, "GALLERY_CONFLICT", [newImage]),
    source: { type: "GALLERY", ...target },
    galleryHits: hits,
  };
}
