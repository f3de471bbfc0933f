// What the review screens and the main process must agree on.
import type { DedupeFile, DedupeResultV2, DuplicateGroup } from "@shared/types";

/**
 * The images that leave a review, each name once; only an exclusion removes one. Group members are added
 * because those found by a hash are never embedded, and so are not among the available files.
 */
export function collectKeptFiles(
  { available, groups }: Pick<DedupeResultV2, "available" | "groups">,
  excludeList: readonly string[],
): DedupeFile[] {
  const paths = new Map(available.map(({ file, path }) => [file, path]));
  for (const { filename, path } of groups.flatMap((group) => group.items)) {
    if (!paths.has(filename)) paths.set(filename, path);
  }
  for (const file of excludeList) paths.delete(file);
  return Array.from(paths, ([file, path]) => ({ file, path }));
}

/** Such a group starts its review decided, with the recommended image kept. */
export function isAutoProcessed({ type }: Pick<DuplicateGroup, "type">): boolean {
  return type === "EXACT" || type === "NEAR_DUPLICATE";
}

/** 0.9234 is "92.3%". */
export function formatSimilarity(similarity: number): string {
  return `${(similarity * 100).toFixed(1)}%`;
}
