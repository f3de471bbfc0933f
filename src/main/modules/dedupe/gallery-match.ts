import { inBatches } from "@main/lib/in-batches";
import { libraryService } from "@main/services/library";
import type { TaskContext } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import {
  findMostSimilar,
  type Likenesses,
  type VectorSearchResult,
  vectorStore,
} from "@main/services/vector";
import type { DedupeHit, DedupeHitGroup, DuplicateGroup } from "@shared/types";
import type { Candidates } from "./archive";
import type { Digests } from "./exact-detector";
import { buildGroup } from "./groups";
import type { FileMeta } from "./metadata";
import type { ScannedVec } from "./new-vectors";
import { makePause } from "./pace";
import { scoreItem } from "./recommendation";
import { dedupeRepository, type GalleryTarget } from "./repository";
import { groupVerdict, type JudgeConfig, judgeGalleryPlacements } from "./rules";

/** A series may have thousands of designs that look alike, and nobody looks through more than these. */
const LISTED_HITS = 36;
const HASHES_PER_READ = 1000;

export interface GalleryConflict {
  group: DuplicateGroup;
  /** The same in the older form, which has the verdict. */
  hitGroup: DedupeHitGroup;
}

export interface GalleryMatch {
  conflicts: GalleryConflict[];
  /** Candidates without a vector: no new image was compared with them, except by its content. */
  uncompared: number;
}

/** One conflict for each new image that resembles candidates, or has the very content of one. */
export async function matchGallery(
  { vectors, digests }: { vectors: ScannedVec[]; digests: Digests },
  candidates: Candidates,
  target: GalleryTarget,
  cfg: JudgeConfig,
  ctx: TaskContext,
): Promise<GalleryMatch> {
  const pause = makePause(() => ctx.throwIfCancelled());
  const { likenesses, uncompared } = await compareVectors(vectors, candidates, cfg.gray, ctx);
  const twins = await findTwins(digests, candidates, pause);

  const conflicts: GalleryConflict[] = [];
  // Those that the model could not take come last.
  const newImages = new Map([...vectors, ...digests.values()].map(({ meta }) => [meta.path, meta]));
  for (const [path, meta] of newImages) {
    await pause();
    const { closest, count } = withTwin(likenesses.get(path), twins.get(path));
    if (count === 0) continue;
    const hits = describeHits(closest, candidates);
    const listed = { hits: hits.slice(0, LISTED_HITS), hitCount: count };
    conflicts.push({
      group: toGroup(conflicts.length, meta, listed, target),
      hitGroup: { file: meta.filename, path, verdict: judgeHits(hits, target, cfg), ...listed },
    });
  }
  return { conflicts, uncompared };
}

/** By the path of the new image. */
async function compareVectors(
  vectors: ScannedVec[],
  candidates: Candidates,
  minSimilarity: number,
  ctx: TaskContext,
): Promise<{ likenesses: Map<string, Likenesses>; uncompared: number }> {
  const reportShare = progressReporter(vectors, ctx);
  let compared = 0;

  async function searchAmong(isWanted: 0 | 1): Promise<Likenesses[]> {
    const wanted = [...candidates.values()].filter(({ isInTargetStore }) => isInTargetStore === isWanted);
    const comparedBefore = compared;
    return findMostSimilar(
      vectors.map(({ vec }) => vec),
      vectorStore.readSlices(wanted.map(({ id }) => id)),
      {
        minSimilarity,
        limit: LISTED_HITS,
        onProgress(done) {
          compared = comparedBefore + done;
          return reportShare(compared / candidates.size);
        },
      },
    );
  }

  // Only the target store's images can block, so closer ones of other stores must not displace them.
  const [own, others] = [await searchAmong(1), await searchAmong(0)];
  await reportShare(1);
  const likenesses = vectors.map(({ meta }, index) => [meta.path, join(own[index], others[index])] as const);
  return { likenesses: new Map(likenesses), uncompared: vectors.length > 0 ? candidates.size - compared : 0 };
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

function join(...parts: (Likenesses | undefined)[]): Likenesses {
  return {
    closest: parts.flatMap((part) => part?.closest ?? []).sort(byCloseness),
    count: parts.reduce((sum, part) => sum + (part?.count ?? 0), 0),
  };
}

function byCloseness(a: VectorSearchResult, b: VectorSearchResult): number {
  return b.similarity - a.similarity || a.imageId - b.imageId;
}

/** The candidate that has the new image's bytes, whatever the model makes of either. By the new image's path. */
async function findTwins(
  digests: Digests,
  candidates: Candidates,
  pause: () => Promise<void>,
): Promise<Map<string, number>> {
  const twins = new Map<string, number>();
  for (const batch of inBatches([...digests], HASHES_PER_READ)) {
    await pause();
    const idByHash = dedupeRepository.findByHash(batch.map(([, { sha256 }]) => sha256));
    for (const [path, { sha256 }] of batch) {
      const id = idByHash.get(sha256);
      if (id !== undefined && candidates.has(id)) twins.set(path, id);
    }
  }
  return twins;
}

function withTwin({ closest, count }: Likenesses = { closest: [], count: 0 }, twinId?: number): Likenesses {
  if (twinId === undefined) return { closest, count };
  const others = closest.filter(({ imageId }) => imageId !== twinId);
  // It has been counted unless it lacks a vector.
  return {
    closest: [{ imageId: twinId, similarity: 1 }, ...others],
    count: others.length < closest.length ? count : count + 1,
  };
}

function describeHits(closest: VectorSearchResult[], candidates: Candidates): DedupeHit[] {
  return closest.flatMap(({ imageId, similarity }) => {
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

function toGroup(
  index: number,
  meta: FileMeta,
  { hits, hitCount }: Pick<DedupeHitGroup, "hits" | "hitCount">,
  target: GalleryTarget,
): DuplicateGroup {
  const newImage = { ...meta, similarity: hits[0]?.similarity ?? 0, recommendationScore: scoreItem(meta) };
  return {
    ...buildGroup("gallery", index, "GALLERY_CONFLICT", [newImage]),
    source: { type: "GALLERY", ...target },
    galleryHits: hits,
    hitCount,
  };
}
