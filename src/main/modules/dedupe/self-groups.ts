import type { DuplicateGroup } from "@shared/types";
import { buildGroup, highestSimilarity, type Member } from "./groups";
import type { ScannedVec } from "./new-vectors";
import { recommendKeep } from "./recommendation";
import { clusterSelfDuplicates, cosineSimilarity, type JudgeConfig } from "./rules";

/** The groups that a hash has found, each by the path of the member that it keeps. */
export type Keepers = Map<string, DuplicateGroup>;

export function keepersOf(hashGroups: DuplicateGroup[]): Keepers {
  const keepers: Keepers = new Map();
  for (const group of hashGroups) {
    const keptId = recommendKeep(group.items)?.keepItemId;
    const kept = group.items.find(({ id }) => id === keptId);
    if (kept) keepers.set(kept.path, group);
  }
  return keepers;
}

/** Groups the new images that look alike to the model. A keeper brings the rest of its group along. */
export async function findSelfGroups(
  vectors: ScannedVec[],
  keepers: Keepers,
  { hard, gray }: JudgeConfig,
  pause: () => Promise<void>,
): Promise<DuplicateGroup[]> {
  const sims = (a: number, b: number) => cosineSimilarity(vectors[a]?.vec ?? [], vectors[b]?.vec ?? []);
  const groups: DuplicateGroup[] = [];
  for (const cluster of await clusterSelfDuplicates(sims, vectors.length, gray, pause)) {
    const members = await compareMembers(
      cluster.flatMap((index) => vectors[index] ?? []),
      pause,
    );
    if (members.some(({ path }) => keepers.has(path))) {
      groups.push(joinHashGroups(groups.length, members, keepers));
    } else {
      const type = highestSimilarity(members) >= hard ? "NEAR_DUPLICATE" : "VISUAL_SIMILAR";
      groups.push(buildGroup("self", groups.length, type, members));
    }
  }
  return groups;
}

/**
 * However close the members are, the seller decides between them: a hash that has taken a series for copies
 * must not cost further designs. What the hash groups had excluded stays excluded.
 */
function joinHashGroups(index: number, members: Member[], keepers: Keepers): DuplicateGroup {
  const withCopies = members.flatMap((member): Member[] => {
    const items = keepers.get(member.path)?.items;
    if (!items) return [member];
    return items.map(({ similarity = 0, ...item }) =>
      item.path === member.path ? { ...item, ...member } : { ...item, similarity, decision: "EXCLUDE" },
    );
  });
  // The likeness of a copy to its own original says nothing about what is to be decided.
  const maxSimilarity = highestSimilarity(members);
  return { ...buildGroup("self", index, "VISUAL_SIMILAR", withCopies), maxSimilarity };
}

/** Gives each member its highest similarity with any other, which need not be the cluster's first. */
async function compareMembers(cluster: ScannedVec[], pause: () => Promise<void>): Promise<Member[]> {
  const compared: { vec: Float32Array; member: Member }[] = [];
  for (const { meta, vec } of cluster) {
    await pause();
    const member = { ...meta, similarity: 0 };
    for (const other of compared) {
      const similarity = cosineSimilarity(vec, other.vec);
      member.similarity = Math.max(member.similarity, similarity);
      other.member.similarity = Math.max(other.member.similarity, similarity);
    }
    compared.push({ vec, member });
  }
  return compared.map(({ member }) => member);
}
