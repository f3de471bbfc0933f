import type { DuplicateGroup } from "@shared/types";
import { buildGroup, highestSimilarity, type Member } from "./groups";
import type { ScannedVec } from "./new-vectors";
import { clusterSelfDuplicates, cosineSimilarity, type JudgeConfig } from "./rules";

/** Groups the new images that look alike to the model. */
export async function findSelfGroups(
  vectors: ScannedVec[],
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
    const type = highestSimilarity(members) >= hard ? "NEAR_DUPLICATE" : "VISUAL_SIMILAR";
    groups.push(buildGroup("self", groups.length, type, members));
  }
  return groups;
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
