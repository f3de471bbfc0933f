import { hashService } from "@main/services/hash";
import type { DuplicateGroup } from "@shared/types";
import { buildGroup } from "./groups";
import type { FileMeta } from "./metadata";
import { hashFiles, type OnProgress } from "./pace";

/** By path; a file that could not be read is absent. */
export type Digests = Map<string, { sha256: string; meta: FileMeta }>;

interface ExactResult {
  groups: DuplicateGroup[];
  hashedFiles: Digests;
}

/** Groups files of the same bytes. */
export class ExactDuplicateDetector {
  async detect(
    files: FileMeta[],
    onProgress: OnProgress,
    throwIfCancelled: () => void,
  ): Promise<ExactResult> {
    const hashedFiles = await digestFiles(files, throwIfCancelled, (done, { filename }) =>
      onProgress(done, files.length, `SHA-256 ${filename}`),
    );
    const groups = [...Map.groupBy(hashedFiles.values(), ({ sha256 }) => sha256).values()]
      .filter((copies) => copies.length > 1)
      .map((copies) => copies.map(({ meta, sha256 }) => ({ ...meta, sha256, similarity: 1 })))
      .map((members, index) => buildGroup("exact", index, "EXACT", members));
    return { groups, hashedFiles };
  }
}

export async function digestFiles(
  files: FileMeta[],
  throwIfCancelled: () => void,
  onHashed?: (done: number, file: FileMeta) => void,
): Promise<Digests> {
  const hashed = await hashFiles(files, (path) => hashService.sha256(path), throwIfCancelled, onHashed);
  return new Map(hashed.map(({ meta, hash }) => [meta.path, { sha256: hash, meta }]));
}
