import { ipcHandle } from "@main/ipc";
import { libraryService } from "@main/services/library";
import { logInfo } from "@main/services/logger";
import {
  beginStageSession,
  cleanupStage,
  holdStageDir,
  pickStageDir,
  stageFilesFromPaths,
} from "@main/services/staging";
import type { IpcArgs } from "@shared/ipc";
import type { ImportParams, StageResult } from "@shared/types";
import { submitImportOfFiles, submitImportTask } from "./task";

/** None of these is an exclusive write: a page may scan and stage while a task executes. */
export function registerImportIpc(): void {
  ipcHandle("import:scan-folder", ({ folder, ...options }) =>
    libraryService.scanImages(folder, { ...options, collectCsv: true }),
  );
  ipcHandle("import:scan-dropped", ({ paths, ...options }) =>
    libraryService.scanDropped(paths, { ...options, collectCsv: true }),
  );
  ipcHandle("import:read-csv", ({ paths }) => libraryService.readCsvByPaths(paths));
  ipcHandle("import:stage-files", stageInNewFolder);
  ipcHandle("import:cleanup-stage", ({ dir }) => cleanupStage(dir));
  ipcHandle("import:upload-begin", async () => ({ stageDir: await beginStageSession() }));
  ipcHandle("import:run", runImport);
  ipcHandle("import:run-files", submitImportOfFiles);
}

async function stageInNewFolder(request: IpcArgs<"import:stage-files">[0]): Promise<StageResult> {
  const { filePaths, hold, anySize } = request;
  const stageDir = pickStageDir();
  try {
    const { staged, skipped } = await stageFilesFromPaths(stageDir, filePaths, { anySize });
    if (hold) holdStageDir(stageDir);
    logInfo("MAIN", `[import] staging 目录：${stageDir}，成功 ${staged.length}，跳过 ${skipped.length}`);
    return { stageDir, staged, skipped };
  } catch (error) {
    // What cannot be deleted now is left to the sweeper.
    await cleanupStage(stageDir).catch(() => {});
    throw error;
  }
}

function runImport(params: ImportParams): Promise<{ taskId: string }> {
  const { folder, storeId, categoryId, groupId } = params;
  const request = {
    folder,
    storeId,
    categoryId,
    groupId,
    metaRows: Object.keys(params.metaMap ?? {}).length,
  };
  logInfo("MAIN", `[import:run] 收到入库请求: ${JSON.stringify(request)}`);
  return submitImportTask(params);
}
