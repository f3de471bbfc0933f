/*
 * Enlarges a batch of pictures with the super-resolution model and writes each result as PNG or
 * JPG. `run` wraps the whole batch in `keepModel`, and `enlargeAll` checks the model and opens the
 * output before the first input is handled. For each input `writeOutput` claims a name, reads,
 * enlarges and writes, and reports whether the picture was scaled down first. Failed inputs come
 * back as a list, from which the summary is counted.
 */
import { withDensityOf } from "@main/lib/density";
import { vanishesOnWhite } from "@main/lib/ground";
import { FULL_COLOUR, openOwnPicture } from "@main/lib/raster";
import { type BatchInput, forEachInput, type OutputFolder, openBatch, readInput } from "@main/modules/batch";
import { logInfo } from "@main/services/logger";
import { superResService } from "@main/services/superres";
import type { Task, TaskContext } from "@main/services/task";
import { AppError } from "@shared/errors";
import { outputStem } from "@shared/output-names";
import type { SuperResParams, SuperResSummary } from "@shared/types";

const CLOUD_WORKERS = 3;

export class SuperResTask implements Task<SuperResSummary> {
  readonly type = "superres";

  constructor(private readonly params: SuperResParams) {}

  run(ctx: TaskContext): Promise<SuperResSummary> {
    return superResService.keepModel(() => this.enlargeAll(ctx));
  }

  private async enlargeAll(ctx: TaskContext): Promise<SuperResSummary> {
    const { available, reason, device } = superResService.getCapability();
    if (!available) throw new AppError("E_MODEL", reason || "放大模型不可用，请先在设置中配置");
    const { paths, outputDir } = this.params;
    const output = await openBatch(this.params);

    let downscaled = 0;
    // Several inputs are in work at once only on the cloud device; elsewhere they go one at a
    // time.
    const workers = device === "cloud" ? CLOUD_WORKERS : 1;
    const batch = { paths, output, workers, action: "放大", failure: "[superres] 处理失败" };
    const failed = await forEachInput(ctx, batch, async (input) => {
      // The counter is raised in one synchronous step after the await, so parallel workers lose no
      // count.
      if ((await this.writeOutput(input, output, ctx)).downscaled) downscaled++;
    });

    const total = paths.length;
    const succeeded = total - failed.length;
    logInfo(
      "MAIN",
      `[superres] 完成 ${total} 张：成功 ${succeeded}，预缩放 ${downscaled}，失败 ${failed.length}`,
    );
    return { total, succeeded, downscaled, outputDir, failed };
  }

  private async writeOutput(input: BatchInput, output: OutputFolder, ctx: TaskContext) {
    const { paths, scale, mode, format, jpgQuality = 90, filenameTemplate = "{name}_x{scale}" } = this.params;
    output.assertRoom();
    // Claimed before the first await, so names are given out in the order in which the inputs
    // start.
    const name = output.claim(
      outputStem(filenameTemplate, input, { scale }),
      format === "png" ? ".png" : ".jpg",
    );

    const source = await readInput(input.path);
    // Tested on the source, so that a hopeless picture is refused before the long enlargement.
    if (format !== "png" && (await vanishesOnWhite(source))) {
      throw new AppError("E_PARAM", "浅色图案在 JPG 的白底上看不见，请把「格式」改为 PNG 后重试");
    }
    const { buf, downscaled } = await superResService.processBuffer(
      source,
      scale,
      mode,
      // One large design takes twenty minutes on a processor, during which the bar must not stand still.
      (fraction) => ctx.progress(input.index + fraction, paths.length, `放大 ${input.filename}`),
      () => ctx.isCancelled(),
    );
    await output.write(name, format === "png" ? buf : await onWhite(buf, jpgQuality));
    return { downscaled };
  }
}

async function onWhite(png: Buffer, quality: number): Promise<Buffer> {
  // JPEG has no transparency, so the see-through parts must get a colour: the same white that
  // `vanishesOnWhite` asks about.
  const jpeg = openOwnPicture(png)
    .flatten({ background: "#ffffff" })
    .jpeg({ quality, ...FULL_COLOUR });
  return withDensityOf(png, await jpeg.toBuffer());
}
