import type { DuplicateGroup } from "@shared/types";
import type { ConfirmedCopies } from "./copies";
import { buildGroup, highestSimilarity, type Member } from "./groups";
import type { ScannedVec } from "./new-vectors";
import { clusterSelfDuplicates, cosineSimilarity, type JudgeConfig } from "./rules";

interface Compared {
  vec: Float32Array;
  member: Member;
  closest?: Compared;
}

/** Groups the new images that look alike to the model. A member of a hash group brings that group along. */
export async function findSelfGroups(
  vectors: ScannedVec[],
  hashGroups: DuplicateGroup[],
  copies: ConfirmedCopies,
  { hard, gray }: JudgeConfig,
  pause: () => Promise<void>,
): Promise<DuplicateGroup[]> {
  const sims = (a: number, b: number) => cosineSimilarity(vectors[a]?.vec ?? [], vectors[b]?.vec ?? []);
  const clusters: Member[][] = [];
  const twins: Member[][] = [];
  for (const indices of await clusterSelfDuplicates(sims, vectors.length, gray, pause)) {
    const cluster = indices.flatMap((index) => vectors[index] ?? []);
    const compared = await compareMembers(cluster, pause);
    clusters.push(compared.map(({ member }) => member));
    twins.push(...resizedTwins(compared, hard));
  }
  await copies.lookAmong(clusters.filter((members) => highestSimilarity(members) >= hard));
  await copies.lookAmong(twins);

  const hashSetOf = byMemberPath(hashGroups.map(toMembers));
  return joinClusters(clusters, hashSetOf).map((compared, index) => {
    const group = buildGroup("self", index, "NEAR_DUPLICATE", withHashSets(compared, hashSetOf));
    // The likeness of a copy to its own original says nothing about what is to be decided.
    return copies.settle({ ...group, maxSimilarity: highestSimilarity(compared) });
  });
}

/** Gives each member its highest similarity with any other, which need not be the cluster's first. */
async function compareMembers(cluster: ScannedVec[], pause: () => Promise<void>): Promise<Compared[]> {
  const compared: Compared[] = [];
  for (const { meta, vec } of cluster) {
    await pause();
    const entry: Compared = { vec, member: { ...meta, similarity: 0 } };
    for (const other of compared) {
      const similarity = cosineSimilarity(vec, other.vec);
      noteIfCloser(entry, other, similarity);
      noteIfCloser(other, entry, similarity);
    }
    compared.push(entry);
  }
  return compared;
}

function noteIfCloser(entry: Compared, other: Compared, similarity: number): void {
  if (similarity <= entry.member.similarity) return;
  entry.member.similarity = similarity;
  entry.closest = other;
}

/**
 * Any design of a series may have a resized copy, not only the one that its group would keep. To compare all
 * with all would take hours, so only those are tried that are each other's closest.
 */
function resizedTwins(cluster: Compared[], hard: number): Member[][] {
  return cluster.flatMap((entry) => {
    const { member, closest } = entry;
    const isTwin = closest?.closest === entry && member.similarity >= hard;
    return isTwin && member.width > closest.member.width ? [[member, closest.member]] : [];
  });
}

function toMembers({ items }: DuplicateGroup): Member[] {
  return items.map(({ similarity = 0, ...item }) => ({ ...item, similarity }));
}

function byMemberPath(sets: Member[][]): Map<string, Member[]> {
  return new Map(sets.flatMap((set) => set.map(({ path }) => [path, set] as const)));
}

/** Clusters that share a hash group become one: a file in two groups could be kept here and excluded there. */
function joinClusters(clusters: Member[][], hashSetOf: Map<string, Member[]>): Member[][] {
  const clusterOf = byMemberPath(clusters);
  const waiting = new Set(clusters);
  return Array.from(waiting, (first) => {
    const linked = new Set([first]);
    for (const set of linked) {
      for (const { path } of set) linked.add(hashSetOf.get(path) ?? set).add(clusterOf.get(path) ?? set);
    }
    return [...linked].filter((set) => waiting.delete(set)).flat();
  });
}

/** Each hash group stands together, where the first of its members stood. */
function withHashSets(compared: Member[], hashSetOf: Map<string, Member[]>): Member[] {
  const comparedByPath = new Map(compared.map((member) => [member.path, member]));
  const sets = new Set(compared.map((member) => hashSetOf.get(member.path) ?? [member]));
  return [...sets].flat().map((member) => ({ ...member, ...comparedByPath.get(member.path) }));
}
