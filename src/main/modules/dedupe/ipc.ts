import { ipcHandle } from "@main/ipc";
import { logInfo } from "@main/services/logger";
import type { DedupeParams } from "@shared/types";
import { dedupeService } from "./service";
import { submitDedupeTask } from "./task";
import { renderThumb, renderThumbBatch } from "./thumbnails";

export function registerDedupeIpc(): void {
  ipcHandle("dedupe:run", runDedupe);
  ipcHandle("dedupe:result", () => dedupeService.lastResult);
  ipcHandle("dedupe:result-v2", (params) => dedupeService.findResult(params?.scannedAt));
  ipcHandle("dedupe:clear-result", (params) => dedupeService.clearResult(params?.scannedAt));
  ipcHandle("dedupe:export", (params) => dedupeService.exportAvailable(params));
  ipcHandle("dedupe:export-details", (params) => dedupeService.exportDetails(params));
  ipcHandle("dedupe:thumb", ({ path }) => renderThumb(path));
  ipcHandle("dedupe:thumb-batch", ({ paths }) => renderThumbBatch(paths));
}

function runDedupe(params: DedupeParams): { taskId: string } {
  const { folder, storeId, categoryId } = params;
  logInfo("MAIN", `[dedupe:run] 收到请求 folder=${folder} store=${storeId} category=${categoryId}`);
  return { taskId: submitDedupeTask(params).taskId };
}
