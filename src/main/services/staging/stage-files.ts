import { stat } from "node:fs/promises";
import { basename, parse } from "node:path";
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
  /** A file for which the disk has no room then counts as staged, though `filesLeftInPlace` must name it. */
  mayLeave?: boolean;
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
  { mayLeave = false, anySize = false }: StageOptions = {},
): Promise<Outcome> {
  const session = await openSession(stageDir);
  for (const path of [...filePaths, ...batchPathsBehind(filePaths)]) session.batchPaths.add(path);
  const names = new StagedNames(filePaths, session.sourceNames);
  const outcome: Outcome = { staged: [], skipped: [] };

  const release = holdStageDir(stageDir);
  try {
    const sources = await examineAll(filePaths, anySize);
    const batchBytes = sources.reduce((sum, file) => sum + ("reason" in file ? 0 : file.sizeBytes), 0);
    const copier = new Copier(stageDir, batchBytes, mayLeave);
    for (const source of sources) {
      const file = "reason" in source ? source : await stageFile(source, names.give(source.filename), copier);
      if ("reason" in file) {
        outcome.skipped.push(file);
        continue;
      }
      const { isCopied, path, filename, sizeBytes } = file;
      if (!isCopied) session.leftInPlace.push({ path, filename, relPath: filename, sizeBytes });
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
  stagedName: string,
  copier: Copier,
): Promise<(Source & { isCopied: boolean }) | UnstagedFile> {
  try {
    const isCopied = await copier.copy(path, stagedName, sizeBytes);
    return { path, filename: stagedName, sizeBytes, isCopied };
  } catch (error) {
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
  const reason = validateStageFilename(filename, anySize ? 0 : stats.size);
  return reason ? { filename, sizeBytes: stats.size, reason } : { path, filename, sizeBytes: stats.size };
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
