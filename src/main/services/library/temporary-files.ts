// Our own unfinished files in the library. They are known by their names: whatever else lies beside them
// is the user's, and stays.

import { mkdir, rm, rmdir } from "node:fs/promises";
import { join } from "node:path";
import { isLeftFromEarlierRun, isTempName, tempPathBeside } from "@main/lib/files";
import { readFolderIfThere } from "@main/lib/folder";
import { writeFailure } from "@main/services/fs-guard";
import { logWarn } from "@main/services/logger";
import { AppError, errorCode, errorMessage } from "@shared/errors";
import { RESERVED_FOLDERS } from "./file-kinds";
import { otherComputersIn } from "./other-computers";
import { OWN_FOLDER } from "./own-folder";
import { resolveLibraryFile } from "./paths";

/** On the library's disk, so that a copy reaches its place by a rename. The dot hides it from the inventory. */
const INCOMING_FOLDER = ".incoming";

/** Gives `use` paths for copies on their way into the archive, and removes those that are still there after it. */
export async function withIncomingFolder<T>(
  root: string,
  use: (newCopyPath: () => string) => Promise<T>,
): Promise<T> {
  const folder = resolveLibraryFile(root, INCOMING_FOLDER);
  if (!folder) throw new AppError("E_FS_BAD_PATH", `图库中的 ${INCOMING_FOLDER} 指向图库之外，请先移走它`);
  // With missing parents allowed, `mkdir` calls a read-only disk a missing folder.
  await mkdir(folder).catch((error) => {
    if (errorCode(error) !== "EEXIST") throw writeFailure(error, root, "图库文件夹");
  });
  try {
    return await use(() => tempPathBeside(join(folder, "copy")));
  } finally {
    await clearIncomingFolder(root);
  }
}

/** Also for what a kill left, which may be gigabytes. Only while nothing is being imported or replaced. */
export async function clearIncomingFolder(root: string): Promise<void> {
  const folder = resolveLibraryFile(root, INCOMING_FOLDER);
  if (!folder) return;
  await removeFiles(folder, (await isSharedNow(root)) ? isOfThisRun : isTempName);
  await rmdir(folder).catch(() => {});
}

/** Removes what a kill left in any of our folders. Only while nothing is being imported or replaced. */
export async function sweepLeftovers(root: string): Promise<void> {
  await clearIncomingFolder(root);
  if (await isSharedNow(root)) return;
  for (const name of [OWN_FOLDER, ...RESERVED_FOLDERS]) {
    const folder = resolveLibraryFile(root, name);
    // A proxy may be in the making at any time.
    if (folder) await removeFiles(folder, isLeftFromEarlierRun);
  }
}

/** Then, or when nobody can tell, any file that is not ours may be one that another computer is writing. */
function isSharedNow(root: string): Promise<boolean> {
  return otherComputersIn(root).then(
    (others) => others.length > 0,
    () => true,
  );
}

function isOfThisRun(filename: string): boolean {
  return isTempName(filename) && !isLeftFromEarlierRun(filename);
}

async function removeFiles(folder: string, isOurs: (filename: string) => boolean): Promise<void> {
  const warn = (path: string) => (error: unknown) =>
    logWarn("MAIN", `[library] 临时文件清理失败 ${path}: ${errorMessage(error)}`);
  const contents = await readFolderIfThere(folder).catch(warn(folder));
  if (!contents) return;

  for (const file of contents.files.filter(isOurs)) {
    const path = join(folder, file);
    await rm(path).catch(warn(path));
  }
  for (const subfolder of contents.folders) await removeFiles(join(folder, subfolder), isOurs);
}
