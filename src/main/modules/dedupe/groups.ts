import type { DuplicateGroup, DuplicateItem, DuplicateType } from "@shared/types";

/** What found the group; each kind counts its groups from 0. */
type GroupKind = "exact" | "phash" | "self" | "gallery";

export type Member = Omit<DuplicateItem, "id" | "decision"> & { similarity: number };

export function buildGroup(
  kind: GroupKind,
  index: number,
  type: DuplicateType,
  members: Member[],
): DuplicateGroup {
  return {
    id: `dg-${kind}-${index}`,
    type,
    status: "PENDING",
    items: members.map((member, place) => ({
      ...member,
      decision: "PENDING",
      id: `${kind}-${index}-${place}`,
    })),
    maxSimilarity: highestSimilarity(members),
    source: { type: "SELF" },
  };
}

export function highestSimilarity(members: Member[]): number {
  return members.reduce((highest, { similarity }) => Math.max(highest, similarity), 0);
}

export function memberPaths(groups: DuplicateGroup[]): Set<string> {
  return new Set(groups.flatMap(({ items }) => items.map(({ path }) => path)));
}
