// What the decisions of a review are at its start, and what follows from them.
import { isAutoProcessed } from "@shared/dedupe";
import type {
  DuplicateGroup,
  DuplicateItem,
  GroupDecisions,
  GroupStatus,
  ItemDecision,
  ReviewDecisions,
  ReviewFilter,
} from "@shared/types";

/** No group is reviewed twice, nor one new image in two conflicts. */
export function withoutRepeats(groups: DuplicateGroup[]): DuplicateGroup[] {
  const ids = new Set<string>();
  const conflictPaths = new Set<string>();
  return groups.filter(({ id, type, items }) => {
    if (ids.has(id)) return false;
    ids.add(id);
    const path = type === "GALLERY_CONFLICT" && items[0]?.path;
    if (!path) return true;
    const isNew = !conflictPaths.has(path);
    conflictPaths.add(path);
    return isNew;
  });
}

export function initialDecisions(groups: DuplicateGroup[]): ReviewDecisions {
  return decideGroups(groups, decidedAtFirst);
}

function decidedAtFirst(group: DuplicateGroup): GroupDecisions {
  return isAutoProcessed(group) ? recommended(group) : decideItems(group, ({ decision }) => decision);
}

export function decideGroups(
  groups: DuplicateGroup[],
  decide: (group: DuplicateGroup) => GroupDecisions,
): ReviewDecisions {
  return Object.fromEntries(groups.map((group) => [group.id, decide(group)]));
}

export function allOf(group: DuplicateGroup, decision: ItemDecision): GroupDecisions {
  return decideItems(group, () => decision);
}

export function recommended(group: DuplicateGroup): GroupDecisions {
  return decideItems(group, ({ id }) => (id === group.recommendation?.keepItemId ? "KEEP" : "EXCLUDE"));
}

/** Of a gallery conflict, only the first item is the new image. */
export function newImageAs(group: DuplicateGroup, decision: ItemDecision): GroupDecisions {
  return decideItems(group, (_, index) => (index === 0 ? decision : "PENDING"));
}

export function undecidedExcluded(group: DuplicateGroup, decisions: GroupDecisions = {}): GroupDecisions {
  return decideItems(group, ({ id }) => (decisions[id] === "KEEP" ? "KEEP" : "EXCLUDE"));
}

function decideItems(
  { items }: DuplicateGroup,
  decide: (item: DuplicateItem, index: number) => ItemDecision,
): GroupDecisions {
  return Object.fromEntries(items.map((item, index) => [item.id, decide(item, index)]));
}

export function countUndecided({ items }: DuplicateGroup, decisions: GroupDecisions = {}): number {
  return items.filter(({ id }) => decisions[id] !== "KEEP" && decisions[id] !== "EXCLUDE").length;
}

export function statusOf(group: DuplicateGroup, decisions: GroupDecisions | undefined): GroupStatus {
  return countUndecided(group, decisions) === 0 ? "ACCEPTED" : "PENDING";
}

export function pendingGroups(groups: DuplicateGroup[], decisions: ReviewDecisions): DuplicateGroup[] {
  return groups.filter((group) => statusOf(group, decisions[group.id]) === "PENDING");
}

/** The staying group passes whatever its status has become. */
export function filterGroups(
  groups: DuplicateGroup[],
  decisions: ReviewDecisions,
  { type, status, hideAutoProcessed }: ReviewFilter,
  stayingId: string | null,
): DuplicateGroup[] {
  return groups.filter(
    (group) =>
      (type === "ALL" || type === group.type) &&
      (status === "ALL" || group.id === stayingId || status === statusOf(group, decisions[group.id])) &&
      !(hideAutoProcessed && isAutoProcessed(group)),
  );
}

/** The groups that somebody has decided on, which a new review would begin without. */
export function countReviewed(groups: DuplicateGroup[], decisions: ReviewDecisions): number {
  return groups.filter((group) => {
    const atFirst = decidedAtFirst(group);
    return group.items.some(({ id }) => decisions[group.id]?.[id] !== atFirst[id]);
  }).length;
}

export function startsWithExclusions(group: DuplicateGroup): boolean {
  return Object.values(decidedAtFirst(group)).includes("EXCLUDE");
}

/** How many of the exclusions that the group started with still stand. */
export function countAutoExcluded(group: DuplicateGroup, decisions: GroupDecisions = {}): number {
  const atFirst = decidedAtFirst(group);
  return group.items.filter(({ id }) => atFirst[id] === "EXCLUDE" && decisions[id] === "EXCLUDE").length;
}

/** The images that accepting the recommendation of every pending group would exclude anew. */
export function countLostToRecommendations(groups: DuplicateGroup[], decisions: ReviewDecisions): number {
  return pendingGroups(groups, decisions)
    .filter(({ type }) => type !== "GALLERY_CONFLICT")
    .flatMap(({ id: groupId, items, recommendation }) =>
      items.filter(({ id }) => id !== recommendation?.keepItemId && decisions[groupId]?.[id] !== "EXCLUDE"),
    ).length;
}

export function filenamesDecided(
  groups: DuplicateGroup[],
  decisions: ReviewDecisions,
  decision: ItemDecision,
): string[] {
  return groups.flatMap((group) =>
    group.items.filter(({ id }) => decisions[group.id]?.[id] === decision).map(({ filename }) => filename),
  );
}
