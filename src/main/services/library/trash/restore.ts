import { basename, dirname, join, parse } from "node:path";
import { namingService } from "@main/services/naming";
import { AppError } from "@shared/errors";
import type { TrashRestoreResult } from "@shared/types";
import { isSkippedName } from "../file-kinds";
import { entryAt } from "../move";
import { isFolder, resolveLibraryFile, splitLibraryPath } from "../paths";
import { forEachEntry, INVALID_ENTRY, requireTrashEntry, statusOf } from "./entries";
import { takeOutOfTrash } from "./move";
import { isSidecar, readSidecar } from "./sidecar";

/** Takes the files that have no place to return to. The inventory walks it like any other folder. */
export const RESTORE_FALLBACK_DIR = "恢复待补录";

/** What the trash knows of a design beside its place. */
export interface TrashedDesign {
  imageId: number | null;
  sizeBytes: number;
}

type IsRecorded = (relPath: string, design: TrashedDesign) => boolean;
type IsTaken = (relPath: string) => boolean;

/** Moves files only. A restored design returns to the gallery when the inventory registers it. */
export async function restoreTrashEntries(
  root: string,
  ids: readonly string[],
  isRecorded: IsRecorded,
): Promise<TrashRestoreResult> {
  const restoredPaths: string[] = [];
  const failed = await forEachEntry(ids, (id) => restoredPaths.push(restoreEntry(root, id, isRecorded)));
  const needsManualImport = restoredPaths.filter((relPath) => !namingService.parse(parse(relPath).name));
  return {
    restored: restoredPaths.length,
    failed,
    needsRescan: needsManualImport.length < restoredPaths.length,
    needsManualImport,
    restoredPaths,
  };
}

function restoreEntry(root: string, id: string, isRecorded: IsRecorded): string {
  if (isSidecar(id)) throw new AppError("E_PARAM", INVALID_ENTRY);
  const trashPath = requireTrashEntry(root, id);
  const design = { imageId: readSidecar(trashPath).imageId, sizeBytes: statusOf(trashPath)?.size ?? 0 };
  // The file of a record may be lost, but no other picture may pose as it.
  const isTaken = (relPath: string) => Boolean(entryAt(join(root, relPath))) || isRecorded(relPath, design);
  const relPath = restoreTargetRel(root, trashPath, isTaken);
  const target = resolveLibraryFile(root, relPath);
  if (target === null) throw new AppError("E_FS_BAD_PATH", "恢复目标路径非法");
  takeOutOfTrash(trashPath, target);
  return relPath;
}

function restoreTargetRel(root: string, trashPath: string, isTaken: IsTaken): string {
  const segments = splitLibraryPath(readSidecar(trashPath).originalRelPath ?? "");
  if (segments.length < 2) return freeFallbackRel(basename(trashPath), isTaken);

  const formerRel = segments.join("/");
  // In a folder that the inventory skips, the design could never be registered again.
  if (segments.some(isSkippedName)) return freeFallbackRel(basename(formerRel), isTaken);
  const isFree = isFolder(join(root, dirname(formerRel))) && !isTaken(formerRel);
  return isFree ? formerRel : freeFallbackRel(formerRel, isTaken);
}

/** Numbered folders make room instead of a changed name, which would no longer be an item code. */
function freeFallbackRel(relPath: string, isTaken: IsTaken): string {
  let target = `${RESTORE_FALLBACK_DIR}/${relPath}`;
  for (let number = 1; isTaken(target); number++) {
    target = `${RESTORE_FALLBACK_DIR}/${number}/${relPath}`;
  }
  return target;
}
