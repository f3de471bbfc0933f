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
import type { ImportFilesParams, ImportOrder, ImportParams, ImportSummary, ScannedFile } from "@shared/types";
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
import { findOriginals, listSources } from "./sources";

/** A folder is listed when the task begins. Of loose files it is known how they were when it was submitted. */
type Sources = { folder: string } | { files: ScannedFile[] };

/** Archives the images whose content the library does not hold yet. */
export class ImportTask implements Task<ImportSummary> {
  readonly type = "import";

  constructor(private readonly params: ImportOrder & Sources) {}

  async run(ctx: TaskContext): Promise<ImportSummary> {
    // It may have waited in the lane while this machine connected to a host.
    assertLocalLibrary();
    const { metaMap, batchReplace } = this.params;
    const summary = emptySummary();
    await settleInterruptedSwap();
    const target = batchReplace ? null : requireTarget(this.params);
    const root = await libraryService.existingRoot();
    await clearIncomingFolder(root);
    const files = "files" in this.params ? this.params.files : await listSources(this.params.folder);
    summary.total = files.length;
    if (!target) return runBatchReplace(root, files, ctx, summary);

    ctx.completed(0, files.length);
    if (files.length === 0) return summary;

    const fresh = await keepNewContent(files, ctx, summary);
    const preset = galleryRepository.getSize(target.store.id, target.category.id);
    const accepted = preset && fresh.length > 0 ? await keepPresetRatio(fresh, preset, ctx, summary) : fresh;
    if (accepted.length === 0) return summary;

    // The drive may have gone while the pictures were read. One that has fallen silent would hold the next steps.
    await libraryService.existingRoot();
    assertFolderInLibrary(root, target);
    await assertFreeSpace(root, accepted);
    const numbered = await reserveNumbers(accepted, root, target);
    await archiveFiles(numbered, { root, target, metaMap }, ctx, summary);
    return summary;
  }
}

/** For the seller's own files, which are read where they lie, and stay there. */
export async function submitImportOfFiles(params: ImportFilesParams): Promise<{ taskId: string }> {
  const { filePaths, ...order } = params;
  assertTarget(order);
  const files = await findOriginals(filePaths);
  await assertLibraryHasRoom(files);
  const { taskId } = taskManager.submit(new ImportTask({ ...order, files }));
  return { taskId };
}

/** A staging folder is the task's own: it stays until the task has ended, however long that takes, and goes then. */
export async function submitImportTask(params: ImportParams): Promise<{ taskId: string }> {
  const { folder } = params;
  assertTarget(params);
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

/** The page gives up its draft as soon as the task is accepted, so what is certain to fail is refused before. */
function assertTarget(order: ImportOrder): void {
  assertLocalLibrary();
  if (!order.batchReplace) requireTarget(order);
}

export async function assertLibraryTakes(folder: string): Promise<void> {
  await assertLibraryHasRoom(await listSources(folder));
}

/** Fails when the library is not there, cannot be written, or has no room for the pictures or their records. */
async function assertLibraryHasRoom(files: ScannedFile[]): Promise<void> {
  const root = await libraryService.existingRoot();
  await assertRoomForRecords();
  // Writes nothing: on a full disk, what is archived already must still pass.
  await access(root, constants.W_OK).catch((error) => {
    // Of missing rights only an attempt tells: network drives may grant more than they admit.
    if (errorCode(error) === "EROFS") throw writeFailure(error, root, "图库文件夹");
  });
  await assertRoomForNewContent(root, files);
}

function requireTarget({ storeId, categoryId, groupId }: ImportOrder): ArchiveHierarchy {
  const store = galleryRepository.getStore(storeId);
  const category = galleryRepository.getCategory(categoryId);
  const group = galleryRepository.getGroup(groupId);
  // What a page has chosen may have been deleted since.
  if (!store || category?.storeId !== storeId || group?.categoryId !== categoryId) {
    throw new AppError("E_DB_NOT_FOUND", "店铺/品类/分组不存在");
  }
  return { store, category, group };
}
