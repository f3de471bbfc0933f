// Which of this machine's files a partner may fetch, and where its uploads go.

import { rm, stat, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { isRegularFile } from "@main/lib/files";
import { readFolder } from "@main/lib/folder";
import { libraryService, rootAnswers } from "@main/services/library";
import {
  assertRoomForUpload,
  dedupeFilename,
  FilenameSet,
  isSharedTempPath,
  noteSourceName,
  resumeStageSession,
  touchExportTmpDir,
  validateStageFilename,
} from "@main/services/staging";
import { thumbnailService } from "@main/services/thumbnail";
import { AppError, errorCode } from "@shared/errors";
import { fileNameOf, sanitizeFilename } from "@shared/filename";
import type { StagedFile } from "@shared/types";
import { shell } from "@shell/index";

export async function resolveLibraryFile(absPath: string): Promise<string | null> {
  if (libraryService.isConfigured()) await rootAnswers(libraryService.root());
  // Normalised once, so that the file that is read is the one that was judged.
  const path = resolve(absPath);
  // Thousands of print files take hours to fetch.
  touchExportTmpDir(path);
  if (mayBeSent(path)) return path;
  const legacyPath = thumbnailService.legacyThumbPath(path);
  return legacyPath && mayBeSent(legacyPath) ? legacyPath : null;
}

export async function writeStageFile(
  stageDir: string,
  filename: string,
  bytes: Buffer,
  allowedExtensions?: readonly string[],
): Promise<{ path: string; sizeBytes: number }> {
  await resumeStageSession(stageDir);
  const sentName = fileNameOf(filename);
  const reason = validateStageFilename(sentName, bytes.length, allowedExtensions);
  if (reason) throw new AppError("E_UPLOAD_REJECTED", reason);
  await assertRoomForUpload(resolve(stageDir), bytes.length);

  // A Mac's names may hold what Windows refuses, or takes for a device or a hidden stream.
  const name = shell.info.platform === "win32" ? sanitizeFilename(sentName) : sentName;
  const path = await writeUnderFreeName(resolve(stageDir), name, bytes);
  if (name !== sentName) noteSourceName(path, sentName);
  return { path, sizeBytes: bytes.length };
}

export async function listStageFiles(stageDir: string): Promise<StagedFile[]> {
  await resumeStageSession(stageDir);
  const folder = resolve(stageDir);
  const files: StagedFile[] = [];
  for (const filename of (await readFolder(folder)).files) {
    const stats = await stat(join(folder, filename)).catch(() => null);
    if (stats) files.push({ filename, sizeBytes: stats.size });
  }
  return files;
}

function mayBeSent(path: string): boolean {
  const isInLibrary = libraryService.isConfigured() && libraryService.isInsideLibrary(path);
  return (isInLibrary || isSharedTempPath(path)) && isRegularFile(path);
}

/** The disk says which names are taken, so that two uploads at once cannot pick the same one. */
async function writeUnderFreeName(folder: string, name: string, bytes: Buffer): Promise<string> {
  const taken = new FilenameSet();
  for (;;) {
    const candidate = dedupeFilename(name, taken);
    const path = join(folder, candidate);
    try {
      await writeFile(path, bytes, { flag: "wx" });
      return path;
    } catch (error) {
      if (errorCode(error) !== "EEXIST") {
        // The import would take half a picture for a design.
        await rm(path, { force: true }).catch(() => {});
        throw error;
      }
      taken.add(candidate);
    }
  }
}
