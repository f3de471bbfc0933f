// Finds the images that a user hands over: one level of a folder, or dropped files and folders.

import { stat } from "node:fs/promises";
import { posix, resolve } from "node:path";
import { pathExists } from "@main/lib/files";
import { isCompanionName, readFolder } from "@main/lib/folder";
import { runWorkerPool } from "@main/services/task";
import { AppError } from "@shared/errors";
import { fileNameOf } from "@shared/filename";
import type { ScanFolderResult } from "@shared/types";
import { isCsvName, isSupportedImageName } from "./file-kinds";
import { compareNaturally, ScanFindings, type ScanOptions } from "./scan-findings";

const STAT_WORKERS = 16;

/**
 * What the caller still needs to know about a level once `readLevel` has put its images into the
 * findings.
 */
interface Level {
  /**
   * Accepted images only: a folder with nothing but oversized ones counts 0, and its subfolders
   * are then searched.
   */
  imageCount: number;
  /** In natural order. */
  subfolders: string[];
  /**
   * Left to the caller, because those of the chosen folder go to the findings and those of a
   * subfolder only into the trace.
   */
  csvPaths: string[];
}

export async function scanImages(folder: string, options: ScanOptions): Promise<ScanFolderResult> {
  if (!(await pathExists(folder))) throw new AppError("E_FS_NOT_FOUND", `文件夹不存在: ${folder}`);
  const findings = new ScanFindings(options);
  await scanFolder(folder, options, findings);
  return findings.toResult();
}

/**
 * One collection of findings serves all paths, which are handled one after another in the order of
 * the drop. A path that is gone is reported as skipped and does not fail the rest, unlike in
 * `scanImages`.
 */
export async function scanDropped(paths: readonly string[], options: ScanOptions): Promise<ScanFolderResult> {
  const findings = new ScanFindings(options);
  for (const path of paths) {
    const filename = fileNameOf(path);
    // Windows shows these beside the pictures, and takes them along when everything is selected.
    if (isCompanionName(filename)) continue;
    // Unlike a link inside a folder, a dropped one was chosen by the user and is followed.
    const stats = await stat(path).catch(() => null);
    // The CSV check has to come before `add`, which would judge the file by the image extensions.
    // Anything that is neither folder nor regular file counts as missing.
    if (stats?.isDirectory()) await scanFolder(path, options, findings);
    else if (!stats?.isFile()) findings.skip({ filename, reason: "missing" });
    else if (isCsvName(filename)) findings.csvPaths.push(path);
    else findings.add({ path, filename, relPath: filename, sizeBytes: stats.size });
  }
  return findings.toResult();
}

async function scanFolder(folder: string, options: ScanOptions, findings: ScanFindings): Promise<void> {
  const { imageCount, subfolders, csvPaths } = await readLevel(folder, "", findings);
  findings.csvPaths.push(...csvPaths);

  // Subfolders are opened only when the level itself gave no image.
  const folderWithImages = imageCount === 0 ? await findFolderWithImages(folder, subfolders) : undefined;
  // Without any images, what lies in the first one tells why.
  const subdirName = folderWithImages ?? subfolders[0];
  if (imageCount === 0 && options.firstSubdirFallback && subdirName !== undefined) {
    const nested = await readLevel(folder, subdirName, findings);
    findings.traces.push({
      collectedFrom: "subdir",
      subdirName,
      rootImageCount: 0,
      ignoredSubdirs: subfolders.filter((name) => name !== subdirName),
      nestedCsvPaths: nested.csvPaths,
    });
  } else {
    // The first folder of a drop that has such a subfolder wins. The result mentions it only if
    // the whole scan found no image.
    findings.folderWithImages ??= folderWithImages;
    findings.traces.push({
      collectedFrom: "root",
      rootImageCount: imageCount,
      ignoredSubdirs: subfolders,
      nestedCsvPaths: [],
    });
  }
}

/**
 * Goes by names alone and stops at the first match, so the images in the folder it returns may
 * still prove too large. A subfolder that cannot be read counts as one without images.
 */
async function findFolderWithImages(folder: string, names: string[]): Promise<string | undefined> {
  for (const name of names) {
    const { files } = await readFolder(resolve(folder, name)).catch(() => ({ files: [] }));
    if (files.some(isSupportedImageName)) return name;
  }
}

/** Links, and files that have gone meanwhile, are passed over without being counted. */
async function readLevel(folder: string, subdirName: string, findings: ScanFindings): Promise<Level> {
  // An empty `subdirName` adds nothing to the path, so `pathOf("")` is the folder itself, or the
  // subfolder when one is given.
  const pathOf = (name: string) => resolve(folder, subdirName, name);
  const { folders, files: filenames } = await readFolder(pathOf(""));

  // CSV files are kept out, or they would be counted as unsupported images. A file whose size
  // cannot be read becomes null and is dropped below.
  const files = await runWorkerPool(
    STAT_WORKERS,
    filenames.filter((filename) => !isCsvName(filename)),
    async (filename) => {
      const path = pathOf(filename);
      return {
        path,
        filename,
        relPath: posix.join(subdirName, filename),
        sizeBytes: (await stat(path)).size,
      };
    },
    () => null,
  );
  // The findings may already hold images from other folders, so this level's share is the
  // difference: with 3 before and 5 after, it is 2.
  const imagesBefore = findings.images.length;
  for (const file of files) if (file) findings.add(file);

  return {
    imageCount: findings.images.length - imagesBefore,
    subfolders: folders.filter((name) => !/^[._]/.test(name)).sort(compareNaturally),
    csvPaths: filenames.filter(isCsvName).map(pathOf),
  };
}
