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
import type { ImportParams, StageResult } from "@shared/types";
import { submitImportTask } from "./task";

/** None of these is an exclusive write: a page may scan and stage while a task executes. */
export function registerImportIpc(): void {
  ipcHandle("import:scan-folder", ({ folder, firstSubdirFallback }) =>
    libraryService.scanImages(folder, { collectCsv: true, firstSubdirFallback }),
  );
  ipcHandle("import:scan-dropped", ({ paths, firstSubdirFallback }) =>
    libraryService.scanDropped(paths, { collectCsv: true, firstSubdirFallback }),
  );
  ipcHandle("import:read-csv", ({ paths }) => libraryService.readCsvByPaths(paths));
  ipcHandle("import:stage-files", ({ filePaths, hold }) => stageInNewFolder(filePaths, hold));
  ipcHandle("import:cleanup-stage", ({ dir }) => cleanupStage(dir));
  ipcHandle("import:upload-begin", async () => ({ stageDir: await beginStageSession() }));
  ipcHandle("import:run", runImport);
}

async function stageInNewFolder(filePaths: string[], hold = false): Promise<StageResult> {
  const stageDir = pickStageDir();
  if (hold) holdStageDir(stageDir);
  const { staged, skipped } = await stageFilesFromPaths(stageDir, filePaths);
  logInfo("MAIN", `[import] staging 目录：${stageDir}，成功 ${staged.length}，跳过 ${skipped.length}`);
  return { stageDir, staged, skipped };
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
