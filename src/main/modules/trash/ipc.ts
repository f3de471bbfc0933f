import { ipcHandle } from "@main/ipc";
import { renewThumbnailOf } from "@main/modules/inventory";
import { assertOwnRecords } from "@main/services/connection-state";
import { ingestRepository } from "@main/services/ingest";
import {
  libraryService,
  listTrash,
  pathKey,
  purgeTrashEntries,
  restoreTrashEntries,
  type TrashedDesign,
  toStoredPath,
} from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { settleInterruptedSwap } from "@main/services/swap";
import { writeToLibrary } from "@main/services/task";
import { rememberFilelessCodes } from "@main/services/used-codes";
import { errorMessage } from "@shared/errors";
import type { IpcArgs } from "@shared/ipc";
import type { TrashPurgeResult, TrashRestoreResult } from "@shared/types";

export function registerTrashIpc(): void {
  ipcHandle("trash:list", async (query) => {
    assertOwnRecords();
    // With the drive unplugged, the trash would look empty.
    return listTrash(await libraryService.existingRoot(), query ?? {});
  });
  ipcHandle("trash:restore", ({ ids }) => changeTrash((root) => restore(root, ids)));
  ipcHandle("trash:purge", (selection) => changeTrash((root) => purge(root, selection)));
}

function changeTrash<T>(change: (root: string) => Promise<T>): Promise<T> {
  return writeToLibrary(async () => {
    // A kill may have left the file of a live record in the trash.
    await settleInterruptedSwap();
    return change(await libraryService.existingRoot());
  });
}

async function restore(root: string, ids: string[]): Promise<TrashRestoreResult> {
  const result = await restoreTrashEntries(root, ids, isRecorded);
  for (const relPath of result.restoredPaths) {
    const record = ingestRepository.findByPath(toStoredPath(relPath));
    if (record) await renewThumbnailOf(record, relPath);
  }
  return result;
}

async function purge(root: string, selection: IpcArgs<"trash:purge">[0]): Promise<TrashPurgeResult> {
  const purgedCodes: string[] = [];
  const result = await purgeTrashEntries(root, selection, {
    onFilePurged(purged) {
      purgedCodes.push(purged.itemCode);
      retirePlacements(purged);
    },
  });
  rememberFilelessCodes(purgedCodes);
  return result;
}

function isRecorded(relPath: string, design: TrashedDesign): boolean {
  return ingestRepository
    .listPathsLike(relPath)
    .some((stored) => pathKey(stored) === pathKey(relPath) && !isRecordOf(design, stored));
}

/** A database that was put back from a backup may still have the record, which then gets its file again. */
function isRecordOf({ imageId, sizeBytes }: TrashedDesign, storedPath: string): boolean {
  const record = ingestRepository.findByPath(storedPath);
  return record?.id === imageId && record?.size_bytes === sizeBytes;
}

/** The file is gone by now, so a failure here must not report the purge as failed. */
function retirePlacements({ imageId, itemCode }: { imageId: number; itemCode: string }): void {
  try {
    ingestRepository.retireImagePlacements(imageId, itemCode);
  } catch (error) {
    logWarn("MAIN", `[trash] 摆位退役失败 image #${imageId}: ${errorMessage(error)}`);
  }
}
