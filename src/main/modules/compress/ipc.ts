/*
 * Starts a compression as a background task and answers questions about its result. `compress:run`
 * returns the task's id at once; the summary can be read after the task has finished, and the
 * summary is also what `compress:reveal-item` works from.
 */
import { join } from "node:path";
import { ipcHandle } from "@main/ipc";
import { assertOutputName } from "@main/modules/batch";
import { logInfo } from "@main/services/logger";
import { taskManager } from "@main/services/task";
import { inMiB } from "@shared/bytes";
import { AppError } from "@shared/errors";
import type { CompressParams, CompressSummary } from "@shared/types";
import { shell } from "@shell/index";
import { CompressTask } from "./task";

export function registerCompressIpc(): void {
  ipcHandle("compress:run", runCompress);
  ipcHandle("compress:last-summary", lastSummary);
  ipcHandle("compress:reveal-item", ({ name }) => revealOutput(name));
}

function runCompress(params: CompressParams): { taskId: string } {
  const { paths, thresholdBytes, outputDir } = params;
  const thresholdMiB = inMiB(thresholdBytes);
  logInfo("MAIN", `[compress:run] paths=${paths.length} threshold=${thresholdMiB}MB out=${outputDir}`);
  return { taskId: taskManager.submit(new CompressTask(params)).taskId };
}

function lastSummary(): CompressSummary | null {
  return taskManager.lastFinishedSummary<CompressSummary>("compress");
}

/**
 * Takes a bare name, not a path. It is checked against the items of the last run before it is
 * joined to that run's folder, so the page cannot point outside it.
 */
function revealOutput(name: string): Promise<void> {
  const summary = lastSummary();
  if (!summary) throw new AppError("E_NO_RESULT", "没有可定位的压缩结果");
  assertOutputName(name, summary.items);
  return shell.system.revealFile(join(summary.outputDir, name));
}
