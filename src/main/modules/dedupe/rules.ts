// When two pictures count as the same design. A similarity that equals a threshold reaches it.

export { cosineSimilarity } from "@main/services/vector";

export type Verdict = "block" | "review" | "pass";

export interface JudgeConfig {
  hard: number;
  gray: number;
}

interface Usage {
  storeId: number;
  categoryId: number;
}

/** Only the target store's own images block: what other stores sell is for the seller to weigh. */
export function judgeGalleryPlacements(
  similarity: number,
  hitPlacementStoreIds: readonly number[],
  target: { storeId: number },
  { hard, gray }: JudgeConfig,
): Verdict {
  if (similarity >= hard) return hitPlacementStoreIds.includes(target.storeId) ? "block" : "review";
  return similarity >= gray ? "review" : "pass";
}

export function judgeGallery(
  similarity: number,
  hitStoreId: number,
  target: { storeId: number },
  cfg: JudgeConfig,
): Verdict {
  return judgeGalleryPlacements(similarity, [hitStoreId], target, cfg);
}

/** By usage: a design may be repeated wherever neither the store nor the category is the same. */
export function judge(
  similarity: number,
  hitUsages: readonly Usage[],
  target: Usage,
  { hard, gray }: JudgeConfig,
): Verdict {
  if (similarity < hard) return similarity >= gray ? "review" : "pass";
  const collides = ({ storeId, categoryId }: Usage) =>
    storeId === target.storeId || categoryId === target.categoryId;
  return hitUsages.some(collides) ? "block" : "pass";
}

/** The strictest one. */
export function groupVerdict(verdicts: readonly Verdict[]): Verdict {
  if (verdicts.includes("block")) return "block";
  return verdicts.includes("review") ? "review" : "pass";
}

type Cluster = [anchor: number, ...members: number[]];

/**
 * Each item joins the cluster whose first member it resembles most, or founds one; clusters of one are left
 * out. Likeness to any other member does not count, or a chain of small steps would unite unlike designs.
 * Thousands of items take seconds, so `pause` is awaited before each.
 */
export async function clusterSelfDuplicates(
  sims: (a: number, b: number) => number,
  count: number,
  threshold: number,
  pause?: () => Promise<void>,
): Promise<number[][]> {
  const clusters: Cluster[] = [];
  for (let item = 0; item < count; item++) {
    await pause?.();
    const closest = closestCluster(clusters, (anchor) => sims(item, anchor), threshold);
    if (closest) closest.push(item);
    else clusters.push([item]);
  }
  return clusters.filter((cluster) => cluster.length > 1);
}

/** Of equally close clusters, the earliest. */
function closestCluster(
  clusters: Cluster[],
  similarityTo: (anchor: number) => number,
  threshold: number,
): Cluster | undefined {
  let closest: Cluster | undefined;
  let highest = Number.NEGATIVE_INFINITY;
  for (const cluster of clusters) {
    const similarity = similarityTo(cluster[0]);
    if (similarity >= threshold && similarity > highest) [closest, highest] = [cluster, similarity];
  }
  return closest;
}
