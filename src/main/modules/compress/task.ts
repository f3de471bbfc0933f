import { statSync } from "node:fs";
import { isTransparent } from "@main/lib/ground";
import { assertPictureBytes } from "@main/lib/picture-file";
import {
  assertDecodes,
  type BatchInput,
  forEachInput,
  type OutputFolder,
  openBatch,
  readInput,
} from "@main/modules/batch";
import {
  CompressUnachievableError,
  compressPngBestEffort,
  compressToJpgThreshold,
} from "@main/services/compress";
import { logInfo } from "@main/services/logger";
import type { Task, TaskContext } from "@main/services/task";
import { inMiB } from "@shared/bytes";
import { AppError } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";
import { outputStem, withoutExtension } from "@shared/output-names";
import type { CompressItemResult, CompressParams, CompressSummary, OutputFormat } from "@shared/types";

/** More would mainly raise the peak of memory: one picture can take several full-size encodings. */
const WORKERS = 2;

/** Puts every input into the output folder: within the threshold, or unchanged if it is so already. */
export class CompressTask implements Task<CompressSummary> {
  readonly type = "compress";
  /** Names are given out in list order, though some have to wait for a look at the picture. */
  private readonly inTurn = limitConcurrency(1);

  constructor(private readonly params: CompressParams) {}

  async run(ctx: TaskContext): Promise<CompressSummary> {
    const { paths, outputDir } = this.params;
    const output = await openBatch(this.params);

    const items: CompressItemResult[] = [];
    const batch = { paths, output, workers: WORKERS, action: "压缩", failure: "[compress] 压缩失败" };
    const failed = await forEachInput(ctx, batch, async (input) => {
      items.push(await this.writeOutput(input, output, ctx));
    });

    const kept = items.filter(({ status }) => status === "kept").length;
    const compressed = items.length - kept;
    const savedBytes = items.reduce((sum, item) => sum + item.originalBytes - item.outputBytes, 0);
    const savedMiB = inMiB(savedBytes, 2);
    logInfo(
      "MAIN",
      `[compress] 完成 ${paths.length} 张：压缩 ${compressed}，原样保留 ${kept}，失败 ${failed.length}，节省 ${savedMiB}MB`,
    );
    return { total: paths.length, compressed, kept, savedBytes, outputDir, items, failed };
  }

  private async writeOutput(
    input: BatchInput,
    output: OutputFolder,
    ctx: TaskContext,
  ): Promise<CompressItemResult> {
    const { thresholdBytes, filenameTemplate = "{name}" } = this.params;
    const { path, filename: file } = input;
    const stem = outputStem(filenameTemplate, input);
    const originalBytes = sizeOfFile(path);

    if (originalBytes <= thresholdBytes) {
      const outputName = await this.inTurn(async () => output.claimForCopy(stem, keptExtension(file), path));
      await assertDecodes(path);
      await output.copy(outputName, path);
      return { file, outputName, status: "kept", originalBytes, outputBytes: originalBytes };
    }

    const { bytes, format, outputName } = await this.inTurn(async () => {
      const bytes = await readInput(path);
      // On white, white lettering would be gone.
      const format = (await isTransparent(bytes)) ? "png" : "jpg";
      return { bytes, format, outputName: output.claim(stem, `.${format}`) } as const;
    });
    const { buf, missesThreshold } = await compress(bytes, format, thresholdBytes, ctx);
    await output.write(outputName, buf);
    const ratio = (originalBytes - buf.length) / originalBytes;
    return {
      file,
      outputName,
      status: "compressed",
      originalBytes,
      outputBytes: buf.length,
      ratio,
      missesThreshold,
    };
  }
}

/** A transparent design keeps its size and most of its colours, also where that misses the threshold. */
async function compress(
  bytes: Buffer,
  format: OutputFormat,
  thresholdBytes: number,
  ctx: TaskContext,
): Promise<{ buf: Buffer; missesThreshold?: true }> {
  const isCancelled = () => ctx.isCancelled();
  if (format === "jpg") return compressToJpgThreshold(bytes, thresholdBytes, isCancelled);
  try {
    return await compressPngBestEffort(bytes, thresholdBytes, isCancelled);
  } catch (error) {
    if (!(error instanceof CompressUnachievableError)) throw error;
    // A PNG may be as small as it gets already. Bytes of another format don't fit the output's name.
    if (error.smallest === bytes && !/png/i.test(assertPictureBytes(bytes))) throw error;
    return { buf: error.smallest, missesThreshold: true };
  }
}

function sizeOfFile(path: string): number {
  const stats = statSync(path);
  // Copying a named pipe would never end.
  if (!stats.isFile()) throw new AppError("E_FS_BAD_PATH", "不是文件");
  return stats.size;
}

function keptExtension(filename: string): string {
  return filename.slice(withoutExtension(filename).length).replace(/^\.jpeg$/i, ".jpg");
}
