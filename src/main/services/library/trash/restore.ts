import { basename, dirname, join, parse } from "node:path";
import { namingService } from "@main/services/naming";
import { AppError } from "@shared/errors";
import type { TrashRestoreResult } from "@shared/types";
import { entryAt } from "../move";
import { isFolder, resolveLibraryFile, splitLibraryPath } from "../paths";
import { forEachEntry, INVALID_ENTRY, requireTrashEntry } from "./entries";
import { takeOutOfTrash } from "./move";
import { isSidecar, readSidecar } from "./sidecar";

/** Takes the files that have no place to return to. The inventory walks it like any other folder. */
export const RESTORE_FALLBACK_DIR = "恢复待补录";

/** Moves files only. A restored design returns to the gallery when the inventory registers it. */
export async function restoreTrashEntries(root: string, ids: readonly string[]): Promise<TrashRestoreResult> {
  const restoredPaths: string[] = [];
  const failed = await forEachEntry(ids, (id) => restoredPaths.push(restoreEntry(root, id)));
  const needsManualImport = restoredPaths.filter((relPath) => !namingService.parse(parse(relPath).name));
  return {
    restored: restoredPaths.length,
    failed,
    needsRescan: needsManualImport.length < restoredPaths.length,
    needsManualImport,
    restoredPaths,
  };
}

function restoreEntry(root: string, id: string): string {
  if (isSidecar(id)) throw new AppError("E_PARAM", INVALID_ENTRY);
  const trashPath = requireTrashEntry(root, id);
  const relPath = restoreTargetRel(root, trashPath);
  const target = resolveLibraryFile(root, relPath);
  if (target === null) throw new AppError("E_FS_BAD_PATH", "恢复目标路径非法");
  takeOutOfTrash(trashPath, target);
  return relPath;
}

function restoreTargetRel(root: string, trashPath: string): string {
  const segments = splitLibraryPath(readSidecar(trashPath).originalRelPath ?? "");
  if (segments.length < 2) return freeFallbackRel(root, basename(trashPath));

  const formerRel = join(...segments);
  const formerPath = join(root, formerRel);
  return isFolder(dirname(formerPath)) && !entryAt(formerPath) ? formerRel : freeFallbackRel(root, formerRel);
}

/** Numbered folders make room instead of a changed name, which would no longer be an item code. */
function freeFallbackRel(root: string, relPath: string): string {
  let target = join(RESTORE_FALLBACK_DIR, relPath);
  for (let number = 1; entryAt(join(root, target)); number++) {
    target = join(RESTORE_FALLBACK_DIR, String(number), relPath);
  }
  return target;
}
