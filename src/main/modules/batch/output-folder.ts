import { existsSync, lstatSync } from "node:fs";
import { constants, realpath, writeFile } from "node:fs/promises";
import { basename, dirname, join, parse, resolve } from "node:path";
import { copyAsWritable, createFileInFolder } from "@main/lib/files";
import { forEachInSlices } from "@main/lib/time-slice";
import { uploadedOriginals } from "@main/services/connection-state";
import { fsGuardService } from "@main/services/fs-guard";
import { isPathInside, resolveRealPath } from "@main/services/lan-path-guard";
import { libraryService, rootAnswersSoon } from "@main/services/library";
import { batchPathsBehind, FilenameSet, originalOf } from "@main/services/staging";
import { AppError, errorCode, isDiskFull } from "@shared/errors";
import type { IpcArgs } from "@shared/ipc";

const MAX_NAME_LENGTH = 255;

/** The files that a run would replace that writes under these names, for the question that comes before it. */
export async function listReplaced({
  outputDir,
  names,
  inputPaths,
}: IpcArgs<"fs:list-replaced">[0]): Promise<string[]> {
  const output = await OutputFolder.at(outputDir, [...inputPaths, ...uploadedOriginals]);
  const replaced: string[] = [];
  await forEachInSlices(names, (filename) => {
    const { name, ext } = parse(filename);
    const outputName = output.nextName(name, ext);
    if (existsSync(output.pathOf(outputName))) replaced.push(outputName);
  });
  return replaced;
}

/**
 * The folder that one run writes into. An output replaces the file of its name, unless that file is
 * - another output of the run,
 * - an input, or an original of a staged batch,
 * - in the library, or
 * - beside the inputs under a name that was only made up here: "a_2.png" may be another design there.
 */
export class OutputFolder {
  private readonly claimed = new FilenameSet();
  /** Where the search for a free name goes on, so that ten thousand outputs of one name stay quick. */
  private readonly lastNumbers = new Map<string, number>();
  private isFull = false;

  private constructor(
    private readonly dir: string,
    private readonly realInputPaths: FilenameSet,
    private readonly holdsInputs: boolean,
    private readonly isInLibrary: boolean,
  ) {}

  /** Creates the folder if need be, and fails when it cannot be written. */
  static async open(dir: string, inputPaths: readonly string[]): Promise<OutputFolder> {
    await fsGuardService.ensureOutputWritable(dir);
    return OutputFolder.at(dir, inputPaths);
  }

  /** Creates nothing: for a look before the run, and for what is done over after it. */
  static async at(dir: string, inputPaths: readonly string[]): Promise<OutputFolder> {
    const realInputPaths = new FilenameSet();
    const inputDirs = new FilenameSet();
    for (const path of [...inputPaths, ...batchPathsBehind(inputPaths)]) {
      const realPath = await realPathOf(path);
      realInputPaths.add(realPath);
      inputDirs.add(dirname(realPath));
    }
    const realDir = await realPathOf(dir);
    return new OutputFolder(resolve(dir), realInputPaths, inputDirs.has(realDir), await isInLibrary(realDir));
  }

  /** `nextName` for an output that is about to be made: work whose result cannot be stored is refused before. */
  claim(stem: string, extension: string): string {
    const name = this.nextName(stem, extension);
    if (!isTooLong(this.pathOf(name))) return name;
    throw new AppError("E_FS_BAD_PATH", "没有处理：输出的文件名太长，请缩短原文件名或文件名模板后重试");
  }

  /** Takes the first free one of "a.png", "a_2.png", "a_3.png" and so on. The extension has its dot. */
  nextName(stem: string, extension: string): string {
    const plainName = `${stem}${extension}`;
    let number = this.lastNumbers.get(plainName) ?? 1;
    let name = plainName;
    while (this.isTaken(name, name !== plainName)) name = `${stem}_${++number}${extension}`;
    this.lastNumbers.set(plainName, number);
    this.claimed.add(name);
    return name;
  }

  /** For an output that is the input unchanged: if it or its original lies here under that name, it stays. */
  claimForCopy(stem: string, extension: string, inputPath: string): string {
    const name = `${stem}${extension}`;
    if (!this.holds(name, inputPath)) return this.claim(stem, extension);
    this.claimed.add(name);
    return name;
  }

  pathOf(name: string): string {
    return join(this.dir, name);
  }

  /** A folder that goes during a run is not made anew: half of the outputs would lie elsewhere, unnoticed. */
  assertThere(): void {
    if (existsSync(this.dir)) return;
    throw new AppError("E_FS_BAD_PATH", `没有处理：输出目录已被改名、移动或删除（${this.dir}）`);
  }

  /** Before work that takes minutes or money: once the disk is full, its result would be lost as well. */
  assertRoom(): void {
    if (this.isFull) throw new AppError("E_FS_WRITE", `没有处理：输出目录所在的磁盘空间不足（${this.dir}）`);
  }

  /** A later pass may write the same name again. */
  write(name: string, bytes: Uint8Array): Promise<void> {
    return this.create(name, (tempPath) => writeFile(tempPath, bytes));
  }

  /** Lets `fill` write under a temporary name first. */
  async create(name: string, fill: (tempPath: string) => Promise<void>): Promise<void> {
    try {
      await createFileInFolder(this.pathOf(name), fill);
    } catch (error) {
      this.assertThere();
      this.isFull ||= isDiskFull(error);
      throw error;
    }
  }

  async copy(name: string, inputPath: string): Promise<void> {
    if (this.holds(name, inputPath) && existsSync(this.pathOf(name))) return;
    await this.create(name, (tempPath) => copyAsWritable(inputPath, tempPath, constants.COPYFILE_FICLONE));
  }

  private isTaken(name: string, isNumbered: boolean): boolean {
    if (this.claimed.has(name)) return true;
    const path = this.pathOf(name);
    if (this.realInputPaths.has(resolveRealPath(path) ?? path)) return true;
    if (!existsSync(path)) return false;
    return this.isInLibrary || (isNumbered && this.holdsInputs);
  }

  private holds(name: string, inputPath: string): boolean {
    const realPath = resolveRealPath(this.pathOf(name));
    const sources = [inputPath, originalOf(inputPath) ?? inputPath];
    return realPath !== null && sources.some((source) => realPath === resolveRealPath(resolve(source)));
  }
}

function realPathOf(path: string): Promise<string> {
  return realpath(path).catch(() => resolve(path));
}

async function isInLibrary(realDir: string): Promise<boolean> {
  if (!libraryService.isConfigured()) return false;
  const root = libraryService.root();
  const isSilent = (await rootAnswersSoon(root)) === undefined;
  return isPathInside(realDir, isSilent ? root : await realPathOf(root));
}

/** Windows calls such a file missing. Elsewhere the disk knows whether it counts letters, or bytes. */
function isTooLong(path: string): boolean {
  if (basename(path).length > MAX_NAME_LENGTH) return true;
  try {
    lstatSync(path, { throwIfNoEntry: false });
    return false;
  } catch (error) {
    return errorCode(error) === "ENAMETOOLONG";
  }
}
