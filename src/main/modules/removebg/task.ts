/*
 * Cuts out the pictures of one batch and leaves behind what retuning needs. `run` holds the model
 * for the whole batch, `runBatch` swaps the masks of the last batch for new ones, and `cutOut`
 * takes each input from source to written file. The module state is replaced only when the batch
 * has come to its end, failed pictures included; a cancelled one removes its own masks.
 */
import { type BatchInput, forEachInput, type OutputFolder, openBatch, readInput } from "@main/modules/batch";
import { logInfo } from "@main/services/logger";
import { cutoutFormat, removeBgService } from "@main/services/removebg";
import type { Task, TaskContext } from "@main/services/task";
import { AppError } from "@shared/errors";
import { outputStem } from "@shared/output-names";
import type { RemoveBgItemResult, RemoveBgParams, RemoveBgSummary, RemoveBgTune } from "@shared/types";
import { BatchMasks } from "./masks";
import { removeBgModuleState } from "./state";

export class RemoveBgTask implements Task<RemoveBgSummary> {
  readonly type = "removebg";

  constructor(private readonly params: RemoveBgParams) {}

  run(ctx: TaskContext): Promise<RemoveBgSummary> {
    return removeBgService.keepModel(() => this.runBatch(ctx));
  }

  private async runBatch(ctx: TaskContext): Promise<RemoveBgSummary> {
    const { available, reason = "" } = removeBgService.getCapability();
    if (!available) throw new AppError("E_MODEL", reason);
    const output = await openBatch(this.params);

    // Comes after the checks for the model and the output, so a batch that can't start costs the
    // previous one none of its masks.
    await removeBgModuleState.lastBatch?.masks.close();
    const masks = await BatchMasks.create();
    try {
      const summary = await this.cutOutAll(output, masks, ctx);
      removeBgModuleState.lastBatch = {
        summary,
        paths: this.params.paths,
        masks,
        outputs: [...summary.items],
      };
      return summary;
    } catch (error) {
      await masks.close();
      throw error;
    }
  }

  private async cutOutAll(
    output: OutputFolder,
    masks: BatchMasks,
    ctx: TaskContext,
  ): Promise<RemoveBgSummary> {
    const { paths, outputDir } = this.params;
    const items: RemoveBgItemResult[] = [];
    // With one worker the results are added in the order of the inputs.
    const batch = { paths, output, workers: 1, action: "去背景", failure: "[removebg] 处理失败" };
    const failed = await forEachInput(ctx, batch, async (input) => {
      items.push(await this.cutOut(input, output, masks));
    });

    logInfo("MAIN", `[removebg] 完成 ${paths.length} 张：成功 ${items.length}，失败 ${failed.length}`);
    return { total: paths.length, succeeded: items.length, outputDir, items, failed };
  }

  private async cutOut(
    input: BatchInput,
    output: OutputFolder,
    masks: BatchMasks,
  ): Promise<RemoveBgItemResult> {
    const { filenameTemplate = "{name}_cutout" } = this.params;
    const tune = tuneFor(input.path, this.params);
    // The extension depends on the picture's own tune, so an override can turn a single result
    // into a JPEG.
    const outputName = output.claim(outputStem(filenameTemplate, input), `.${cutoutFormat(tune)}`);

    let maskKept: Promise<void> | undefined;
    try {
      const source = await readInput(input.path);
      await masks.noteSource(input.index, source);
      const { bytes } = await removeBgService.processBuffer(source, tune, undefined, (mask) => {
        // Not awaited here, so the output needn't wait for the mask. The `finally` waits even
        // after a failure, or a late write could meet a folder that is being removed; `keep` never
        // rejects, so it can't hide the real error.
        maskKept = masks.keep(input.index, mask);
      });
      await output.write(outputName, bytes);
    } finally {
      // The page asks for its previews the moment that the batch has finished.
      await maskKept;
    }
    return { file: input.filename, outputName, srcPath: input.path, maskIndex: input.index };
  }
}

/**
 * `??` lets an override of 0 count: a cutoff of 0 beats the batch's 30. The JPEG quality is the
 * batch's for every picture.
 */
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
