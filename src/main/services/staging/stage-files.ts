/*
 * Copies a batch of files into a staging folder and reports which were staged, under which names,
 * and which were skipped and why. The whole batch is examined first, because the copier is told
 * its total size before the first copy. The copies then follow one by one in the given order,
 * sharing one set of names, and the session remembers each one's original.
 */
import { stat } from "node:fs/promises";
import { basename } from "node:path";
import { errorCode, errorMessage } from "@shared/errors";
import type { StagedFile, StageResult, UnstagedFile } from "@shared/types";
import { Copier } from "./copier";
import { dedupeFilename, FilenameSet, validateStageFilename } from "./names";
import { batchPathsBehind, holdStageDir, openSession, originalOf } from "./sessions";

type Outcome = Omit<StageResult, "stageDir">;

interface Source extends StagedFile {
  path: string;
}

interface StageOptions {
  /** For copies that are not meant for the library, which takes none above its limit. */
  anySize?: boolean;
}

/**
 * Creates the folder and copies the acceptable files into it. It never fails for a single file, but at once
 * when the disk has no room for the batch.
 */
export async function stageFilesFromPaths(
  stageDir: string,
  filePaths: readonly string[],
  { anySize = false }: StageOptions = {},
): Promise<Outcome> {
  const session = await openSession(stageDir);
  // Noted before the examination, so skipped files belong to the batch too. Files restaged from an
  // earlier staging folder bring that folder's batch along.
  for (const path of [...filePaths, ...batchPathsBehind(filePaths)]) session.batchPaths.add(path);
  const names = new FilenameSet();
  const outcome: Outcome = { staged: [], skipped: [] };

  // Copying may outlast the idle limit; the release in `finally` also comes after a failure.
  const release = holdStageDir(stageDir);
  try {
    const sources = await examineAll(filePaths, anySize);
    // Skipped files take no room: 4 and 2 bytes beside a skipped 9 make 6.
    const batchBytes = sources.reduce((sum, file) => sum + ("reason" in file ? 0 : file.sizeBytes), 0);
    const copier = new Copier(stageDir, batchBytes);
    for (const source of sources) {
      const file = "reason" in source ? source : await stageFile(source, names, copier);
      if ("reason" in file) {
        outcome.skipped.push(file);
        continue;
      }
      const { path, filename, sizeBytes } = file;
      // Restaging a copy of /pics/a.png records /pics/a.png, not the copy, so one lookup always
      // suffices.
      session.originals.set(filename, originalOf(path) ?? path);
      outcome.staged.push({ filename, sizeBytes });
    }
  } finally {
    release();
  }
  return outcome;
}

async function stageFile(
  { path, filename, sizeBytes }: Source,
  names: FilenameSet,
  copier: Copier,
): Promise<Source | UnstagedFile> {
  const stagedName = dedupeFilename(filename, names);
  // Taken before the copy, so a failed file keeps its name reserved.
  names.add(stagedName);
  try {
    await copier.copy(path, stagedName);
    return { path, filename: stagedName, sizeBytes };
  } catch (error) {
    // A full disk ends the whole batch; other errors cost just this file, reported under its own
    // name, not the staged one.
    if (errorCode(error) === "E_FS_DISK_FULL") throw error;
    return { filename, sizeBytes, reason: `拷贝失败：${errorMessage(error)}` };
  }
}

async function examineAll(paths: readonly string[], anySize: boolean): Promise<(Source | UnstagedFile)[]> {
  const sources: (Source | UnstagedFile)[] = [];
  for (const path of paths) sources.push(await examine(path, anySize));
  return sources;
}

async function examine(path: string, anySize: boolean): Promise<Source | UnstagedFile> {
  const filename = basename(path);
  const stats = await stat(path).catch(() => null);
  if (!stats?.isFile()) return { filename, sizeBytes: 0, reason: "文件不存在或不可读" };
  // With `anySize` a size of 0 is judged, which no upper limit refuses; the result still carries
  // the real size.
  const reason = validateStageFilename(filename, anySize ? 0 : stats.size);
  return reason ? { filename, sizeBytes: stats.size, reason } : { path, filename, sizeBytes: stats.size };
}
