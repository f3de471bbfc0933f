import type { Raster } from "@main/lib/raster";
import { type BatchInput, forEachInput, type OutputFolder, openBatch, readInput } from "@main/modules/batch";
import { describeError, logError, logInfo } from "@main/services/logger";
import { cutoutFormat, removeBgService, writeMaskCache } from "@main/services/removebg";
import type { Task, TaskContext } from "@main/services/task";
import { AppError } from "@shared/errors";
import { outputStem } from "@shared/output-names";
import type { RemoveBgItemResult, RemoveBgParams, RemoveBgSummary, RemoveBgTune } from "@shared/types";
import { createMaskDir, maskPath, removeFolder } from "./folders";
import { removeBgModuleState } from "./state";

export class RemoveBgTask implements Task<RemoveBgSummary> {
  readonly type = "removebg";

  constructor(private readonly params: RemoveBgParams) {}

  async run(ctx: TaskContext): Promise<RemoveBgSummary> {
    const { available, reason = "" } = removeBgService.getCapability();
    if (!available) throw new AppError("E_MODEL", reason);
    const output = await openBatch(this.params);

    await removeFolder(removeBgModuleState.lastBatch?.maskDir);
    const maskDir = await createMaskDir();
    try {
      const summary = await this.cutOutAll(output, maskDir, ctx);
      removeBgModuleState.lastBatch = {
        summary,
        paths: this.params.paths,
        maskDir,
        outputs: [...summary.items],
      };
      return summary;
    } catch (error) {
      await removeFolder(maskDir);
      throw error;
    }
  }

  private async cutOutAll(output: OutputFolder, maskDir: string, ctx: TaskContext): Promise<RemoveBgSummary> {
    const { paths, outputDir } = this.params;
    const items: RemoveBgItemResult[] = [];
    const batch = { paths, workers: 1, action: "去背景", failure: "[removebg] 处理失败" };
    const failed = await forEachInput(ctx, batch, async (input) => {
      items.push(await this.cutOut(input, output, maskPath(maskDir, input.index)));
    });

    logInfo("MAIN", `[removebg] 完成 ${paths.length} 张：成功 ${items.length}，失败 ${failed.length}`);
    return { total: paths.length, succeeded: items.length, outputDir, items, failed };
  }

  private async cutOut(
    input: BatchInput,
    output: OutputFolder,
    maskFile: string,
  ): Promise<RemoveBgItemResult> {
    const { filenameTemplate = "{name}_cutout" } = this.params;
    const tune = tuneFor(input.path, this.params);
    const outputName = output.claim(outputStem(filenameTemplate, input), `.${cutoutFormat(tune)}`);

    let maskKept: Promise<void> | undefined;
    try {
      const { bytes } = await removeBgService.processBuffer(
        await readInput(input.path),
        tune,
        maskFile,
        (mask) => {
          maskKept = keepMask(maskFile, mask);
        },
      );
      await output.write(outputName, bytes);
    } finally {
      // The page asks for its previews the moment that the batch has finished.
      await maskKept;
    }
    return { file: input.filename, outputName, srcPath: input.path, maskIndex: input.index };
  }
}

function tuneFor(path: string, batch: RemoveBgParams): RemoveBgTune {
  const own = batch.overrides?.find((override) => override.path === path);
  return {
    alphaCutoff: own?.alphaCutoff ?? batch.alphaCutoff,
    featherPx: own?.featherPx ?? batch.featherPx,
    background: own?.background ?? batch.background,
    format: own?.format ?? batch.format,
    jpgQuality: batch.jpgQuality,
  };
}

/** Without its mask a result is still good; it just cannot be retuned. */
function keepMask(path: string, mask: Raster): Promise<void> {
  return writeMaskCache(path, mask).catch((error) => {
    const { message, stack } = describeError(error);
    logError("MAIN", `[removebg] 写 mask 缓存失败 path=${path}: ${message}`, stack);
  });
}
