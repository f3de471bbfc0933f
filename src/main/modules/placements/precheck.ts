// Gathers what the reuse rules need to know, without holding the thread on a large store.
import { forEachInSlices } from "@main/lib/time-slice";
import { assertVectorsAgree, embeddingService } from "@main/services/embedding";
import { settingsService } from "@main/services/settings";
import { findMostSimilar, type VectorSearchResult, type VectorStore } from "@main/services/vector";
import type { ReusePrecheckItem, ReusePrecheckResult, ReuseVerdict, VectorStatus } from "@shared/types";
import {
  findPlacementConflict,
  type PlacementScopeRef,
  precheckReuseImage,
  type ReuseTarget,
  type SimilarHit,
} from "./rules";

export interface PlacedImage {
  id: number;
  name: string;
  vectorStatus: VectorStatus;
  /** The active ones. */
  placements: PlacementScopeRef[];
}

/** The ids of the images that a newcomer to the target is compared with. */
export interface TargetNeighbours {
  inStore: number[];
  /** Only libraries from the time when stores shared their categories have any. */
  inCategoryElsewhere: number[];
}

export interface PrecheckSource {
  vectors: VectorStore;
  findImage(imageId: number): PlacedImage | undefined;
  listNeighbours(): Promise<TargetNeighbours>;
}

export async function precheckReuse(
  imageIds: number[],
  target: ReuseTarget,
  source: PrecheckSource,
): Promise<ReusePrecheckResult> {
  const { thresholdHard: hard, thresholdGray: gray } = settingsService.getAll();
  const comparableIds = await listComparableIds(imageIds, target, source);
  const closest = await findClosestNeighbours(comparableIds, gray, source);

  const items: ReusePrecheckItem[] = [];
  await forEachInSlices(imageIds, (imageId) => {
    const image = source.findImage(imageId);
    if (!image) {
      items.push({ imageId, verdict: "block", reason: "图片不存在" });
      return;
    }
    const similarHits = describeHits(
      closest.flatMap((byImage) => byImage.get(imageId) ?? []),
      source,
    );
    const { name, placements: selfPlacements } = image;
    const item = precheckReuseImage({ imageId, selfPlacements, similarHits, target, cfg: { hard, gray } });
    items.push(item.reason ? { ...item, reason: `${name}：${item.reason}` } : item);
  });

  const count = (verdict: ReuseVerdict) => items.filter((item) => item.verdict === verdict).length;
  return { items, allowedCount: count("allow"), blockedCount: count("block"), warnCount: count("warn") };
}

/** An image that its own placements block needs no comparison, so none is ever compared with itself. */
async function listComparableIds(
  imageIds: number[],
  target: ReuseTarget,
  source: PrecheckSource,
): Promise<number[]> {
  const comparableIds: number[] = [];
  if (!embeddingService.getCapability().available) return comparableIds;
  await forEachInSlices(imageIds, (imageId) => {
    const image = source.findImage(imageId);
    if (image?.vectorStatus === "ok" && !findPlacementConflict(image.placements, target))
      comparableIds.push(imageId);
  });
  return comparableIds;
}

/**
 * Only two hits can decide a verdict: the closest in the target store may block, and the closest of all is
 * named in a warning. Collecting every hit would mean millions of them under a low threshold.
 */
async function findClosestNeighbours(
  imageIds: number[],
  minSimilarity: number,
  { vectors, listNeighbours }: PrecheckSource,
): Promise<Map<number, VectorSearchResult>[]> {
  if (imageIds.length === 0) return [];
  const { inStore, inCategoryElsewhere } = await listNeighbours();
  if (inStore.length + inCategoryElsewhere.length > 0) assertVectorsAgree();
  const images: [imageId: number, vec: Float32Array][] = [];
  for await (const slice of vectors.readSlices(imageIds)) images.push(...slice);

  async function findClosestAmong(neighbourIds: number[]): Promise<Map<number, VectorSearchResult>> {
    const found = await findMostSimilar(
      images.map(([, vec]) => vec),
      vectors.readSlices(neighbourIds),
      { minSimilarity, limit: 1 },
    );
    const closest = images.flatMap(([imageId], index) => {
      const hit = found[index]?.closest[0];
      return hit ? [[imageId, hit] as const] : [];
    });
    return new Map(closest);
  }
  return [await findClosestAmong(inStore), await findClosestAmong(inCategoryElsewhere)];
}

function describeHits(hits: VectorSearchResult[], source: PrecheckSource): SimilarHit[] {
  return hits
    .toSorted((a, b) => b.similarity - a.similarity)
    .map(({ imageId, similarity }) => {
      // It may have been deleted while the comparison ran.
      const image = source.findImage(imageId);
      return { similarity, label: image?.name ?? `#${imageId}`, placements: image?.placements ?? [] };
    });
}
