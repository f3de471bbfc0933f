import { constants, copyFile, stat } from "node:fs/promises";
import { basename, join, parse } from "node:path";
import { errorMessage } from "@shared/errors";
import type { StagedFile, StageResult, UnstagedFile } from "@shared/types";
import { dedupeFilename, FilenameSet, validateStageFilename } from "./names";
import { batchPathsBehind, holdStageDir, openSession, originalOf } from "./sessions";

type Outcome = Omit<StageResult, "stageDir">;

/** Creates the folder and copies the acceptable files into it. It never fails for a single file. */
export async function stageFilesFromPaths(stageDir: string, filePaths: readonly string[]): Promise<Outcome> {
  const { sourceNames, originals, batchPaths } = await openSession(stageDir);
  for (const path of [...filePaths, ...batchPathsBehind(filePaths)]) batchPaths.add(path);
  const names = new StagedNames(filePaths, sourceNames);
  const outcome: Outcome = { staged: [], skipped: [] };

  const release = holdStageDir(stageDir);
  try {
    for (const path of filePaths) {
      const file = await stageFile(path, stageDir, names);
      if ("reason" in file) {
        outcome.skipped.push(file);
      } else {
        outcome.staged.push(file);
        originals.set(file.filename, originalOf(path) ?? path);
      }
    }
  } finally {
    release();
  }
  return outcome;
}

async function stageFile(
  path: string,
  stageDir: string,
  names: StagedNames,
): Promise<StagedFile | UnstagedFile> {
  const filename = basename(path);
  const stats = await stat(path).catch(() => null);
  if (!stats?.isFile()) return { filename, sizeBytes: 0, reason: "文件不存在或不可读" };

  const sizeBytes = stats.size;
  const reason = validateStageFilename(filename, sizeBytes);
  if (reason) return { filename, sizeBytes, reason };

  const stagedName = names.give(filename);
  try {
    // Exclusive, in case the disk takes two more names for one. Half a copy is removed by `copyFile` itself.
    await copyFile(path, join(stageDir, stagedName), constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
    return { filename: stagedName, sizeBytes };
  } catch (error) {
    return { filename, sizeBytes, reason: `拷贝失败：${errorMessage(error)}` };
  }
}

/**
 * Metadata is matched by file name. Whoever sends one name twice knows that it will change, but "Cat.png"
 * and "cat.png" are two designs to the sender, each with a row of its own. Such a file therefore keeps its
 * source name on record, and its new name is none under which another source's row could be found.
 */
class StagedNames {
  private readonly given = new FilenameSet();
  private readonly givenExactly = new Set<string>();
  private readonly sourceStems: FilenameSet;

  constructor(
    filePaths: readonly string[],
    private readonly sourceNames: Map<string, string>,
  ) {
    this.sourceStems = new FilenameSet(filePaths.map((path) => parse(path).name));
  }

  give(filename: string): string {
    const differsInCaseOnly = this.given.has(filename) && !this.givenExactly.has(filename);
    const name = differsInCaseOnly ? this.renameOnRecord(filename) : dedupeFilename(filename, this.given);
    this.given.add(name);
    this.givenExactly.add(name);
    return name;
  }

  private renameOnRecord(filename: string): string {
    const has = (name: string) => this.given.has(name) || this.sourceStems.has(parse(name).name);
    const name = dedupeFilename(filename, { has });
    this.sourceNames.set(name, filename);
    return name;
  }
}
