import { access, constants } from "node:fs/promises";
import { galleryRepository } from "@main/modules/gallery";
import { assertLocalLibrary } from "@main/services/connection-state";
import { writeFailure } from "@main/services/fs-guard";
import type { ArchiveHierarchy } from "@main/services/ingest";
import { clearIncomingFolder, libraryService } from "@main/services/library";
import { cleanupStage, holdStageDir, isValidStageDir } from "@main/services/staging";
import { settleInterruptedSwap } from "@main/services/swap";
import { type Task, type TaskContext, taskManager } from "@main/services/task";
import { AppError, errorCode } from "@shared/errors";
import type { ImportParams, ImportSummary } from "@shared/types";
import { archiveFiles } from "./archive";
import { runBatchReplace } from "./batch-replace";
import { assertFolderInLibrary } from "./destination";
import { reserveNumbers } from "./numbers";
import { emptySummary } from "./rules";
import {
  assertFreeSpace,
  assertRoomForNewContent,
  assertRoomForRecords,
  keepNewContent,
  keepPresetRatio,
} from "./screening";
import { listSources } from "./sources";

/** Archives the images on a folder's first level whose content the library does not hold yet. */
export class ImportTask implements Task<ImportSummary> {
  readonly type = "import";

  constructor(private readonly params: ImportParams) {}

  async run(ctx: TaskContext): Promise<ImportSummary> {
    // It may have waited in the lane while this machine connected to a host.
    assertLocalLibrary();
    const { folder, metaMap, batchReplace } = this.params;
    const summary = emptySummary();
    await settleInterruptedSwap();
    if (batchReplace) return runBatchReplace(folder, ctx, summary);

    const target = requireTarget(this.params);
    const root = libraryService.existingRoot();
    await clearIncomingFolder(root);
    const files = await listSources(folder);
    summary.total = files.length;
    ctx.completed(0, files.length);
    if (files.length === 0) return summary;

    const fresh = await keepNewContent(files, ctx, summary);
    const preset = galleryRepository.getSize(target.store.id, target.category.id);
    const accepted = preset && fresh.length > 0 ? await keepPresetRatio(fresh, preset, ctx, summary) : fresh;
    if (accepted.length === 0) return summary;

    assertFolderInLibrary(root, target);
    await assertFreeSpace(root, folder, accepted);
    const numbered = await reserveNumbers(accepted, root, target);
    await archiveFiles(numbered, { root, target, folder, metaMap }, ctx, summary);
    return summary;
  }
}

/** A staging folder is the task's own: it stays until the task has ended, however long that takes, and goes then. */
export async function submitImportTask(params: ImportParams): Promise<{ taskId: string }> {
  const { folder } = params;
  // The page gives up its draft as soon as the task is accepted, so what is certain to fail is refused here.
  assertLocalLibrary();
  if (!params.batchReplace) requireTarget(params);
  await assertLibraryTakes(folder);

  const release = holdStageDir(folder);
  const { taskId, promise } = taskManager.submit(new ImportTask(params));
  const end = async () => {
    release();
    // What cannot be deleted now is left to the sweeper.
    if (isValidStageDir(folder)) await cleanupStage(folder).catch(() => {});
  };
  promise.then(end, end);
  return { taskId };
}

/** Fails when the library is not there, cannot be written, or has no room for the folder's pictures or records. */
export async function assertLibraryTakes(folder: string): Promise<void> {
  const root = libraryService.existingRoot();
  await assertRoomForRecords();
  // Writes nothing: on a full disk, what is archived already must still pass.
  await access(root, constants.W_OK).catch((error) => {
    // Of missing rights only an attempt tells: network drives may grant more than they admit.
    if (errorCode(error) === "EROFS") throw writeFailure(error, root, "图库文件夹");
  });
  await assertRoomForNewContent(root, folder, await listSources(folder));
}

function requireTarget({ storeId, categoryId, groupId }: ImportParams): ArchiveHierarchy {
  const store = galleryRepository.getStore(storeId);
  const category = galleryRepository.getCategory(categoryId);
  const group = galleryRepository.getGroup(groupId);
  // What a page has chosen may have been deleted since.
  if (!store || category?.storeId !== storeId || group?.categoryId !== categoryId) {
    throw new AppError("E_DB_NOT_FOUND", "店铺/品类/分组不存在");
  }
  return { store, category, group };
}
