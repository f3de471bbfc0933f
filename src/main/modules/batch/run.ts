import { logWarn } from "@main/services/logger";
import { runWorkerPool, TaskCancelledError, type TaskContext } from "@main/services/task";
import { AppError, errorMessage } from "@shared/errors";
import { fileNameOf } from "@shared/filename";
import type { BatchParams, FileFailure } from "@shared/types";
import { OutputFolder } from "./output-folder";

export interface BatchInput {
  path: string;
  filename: string;
  index: number;
}

interface Batch {
  paths: readonly string[];
  output: OutputFolder;
  workers: number;
  /** Stands before the file's name in the progress message. */
  action: string;
  /** Stands before the file's name in the log. */
  failure: string;
}

/** The checks that fail a batch as a whole, before any file is touched. */
export async function openBatch({ paths, outputDir }: BatchParams): Promise<OutputFolder> {
  if (paths.length === 0) throw new AppError("E_NO_SELECTED", "没有选择任何图片");
  return OutputFolder.open(outputDir, paths);
}

/**
 * Gives the inputs that failed; only a cancellation ends the batch. Inputs start in list order, so `work`
 * claims its output name before its first `await`, and the first of two namesakes gets the plain name.
 */
export async function forEachInput(
  ctx: TaskContext,
  { paths, output, workers, action, failure }: Batch,
  work: (input: BatchInput) => Promise<void>,
): Promise<FileFailure[]> {
  const failed: FileFailure[] = [];
  let done = 0;
  ctx.completed(done, paths.length);
  ctx.progress(0, paths.length, `${action} ${fileNameOf(paths[0] ?? "")}`);
  await runWorkerPool(workers, paths, async (path, index) => {
    ctx.throwIfCancelled();
    const filename = fileNameOf(path);
    try {
      output.assertThere();
      await work({ path, filename, index });
    } catch (error) {
      if (error instanceof TaskCancelledError) throw error;
      logWarn("MAIN", `${failure} ${filename}: ${errorMessage(error)}`);
      failed.push({ file: filename, error: errorMessage(error) });
    }
    ctx.completed(++done, paths.length);
    ctx.progress(index + 1, paths.length, `${action} ${filename}`);
  });
  ctx.throwIfCancelled();
  return failed;
}
