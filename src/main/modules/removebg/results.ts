// What the user can do with the results of the last batch.

import { join } from "node:path";
import { assertOutputName, OutputFolder, readInput } from "@main/modules/batch";
import { cutoutFormat, removeBgService } from "@main/services/removebg";
import { AppError } from "@shared/errors";
import { sanitizeFilename } from "@shared/filename";
import type { IpcArgs } from "@shared/ipc";
import { shell } from "@shell/index";
import { type FinishedBatch, removeBgModuleState } from "./state";

type PreviewRequest = IpcArgs<"removebg:retune-preview">[0];
type SaveRequest = IpcArgs<"removebg:retune-save">[0];

export async function previewRetune({ srcPath, maskIndex, tune, maxEdge }: PreviewRequest): Promise<string> {
  const batch = lastBatch("这次抠图的结果已不能再调整（软件重启过），请重新抠图");
  const source = await readSource(batch, srcPath, maskIndex);
  // With its mask on disk a preview needs no model run; one computed again is handed to `keep` for
  // the next time. If a later batch has closed these masks and then failed, `keep` does nothing.
  return removeBgService.retunePreview(source, batch.masks.pathOf(maskIndex), tune, maxEdge, (mask) =>
    batch.masks.keep(maskIndex, mask),
  );
}

/** A change of format changes the extension; the file with the old one stays. */
export async function saveRetune(request: SaveRequest): Promise<{ outputName: string }> {
  const { srcPath, maskIndex, tune } = request;
  const batch = lastBatch("没有可保存的去背景结果");
  // Checked before the source is read. Retuning may start only from a name that this batch has
  // written, which also rules out `../x.png`.
  assertOutputName(request.outputName, batch.outputs);
  const source = await readSource(batch, srcPath, maskIndex);
  const { bytes } = await removeBgService.processBuffer(source, tune, batch.masks.pathOf(maskIndex));

  // The new name may be that of a source, or of another source's result.
  const { outputDir } = batch.summary;
  const otherResults = batch.outputs
    .filter((written) => written.maskIndex !== maskIndex)
    .map(({ outputName }) => join(outputDir, outputName));
  // These paths can't be claimed. The picture's own results are left out of them, so saving
  // `x.png` again as PNG overwrites it.
  const output = await OutputFolder.at(outputDir, [...batch.paths, ...otherResults]);
  const stem = sanitizeFilename(request.outputName.replace(/\.(png|jpe?g)$/i, ""));
  const outputName = output.claim(stem, `.${cutoutFormat(tune)}`);
  // Recorded before the write, so that a save for another picture that starts meanwhile already
  // counts this name as taken.
  batch.outputs.push({ outputName, maskIndex });
  await output.write(outputName, bytes);
  return { outputName };
}

export function revealOutput(name: string): Promise<void> {
  const { summary, outputs } = lastBatch("没有可定位的去背景结果");
  assertOutputName(name, outputs);
  return shell.system.revealFile(join(summary.outputDir, name));
}

/**
 * Each caller brings its own message for the time before the first batch has finished.
 */
function lastBatch(whenNone: string): FinishedBatch {
  if (!removeBgModuleState.lastBatch) throw new AppError("E_NO_RESULT", whenNone);
  return removeBgModuleState.lastBatch;
}

async function readSource(
  { summary, masks }: FinishedBatch,
  srcPath: string,
  maskIndex: number,
): Promise<Buffer> {
  if (!Number.isInteger(maskIndex) || maskIndex < 0) throw new AppError("E_PARAM", "没有这张图的抠图结果");
  // The page may still show an older batch.
  const isOfThisBatch = summary.items.some(
    (item) => item.maskIndex === maskIndex && item.srcPath === srcPath,
  );
  if (!isOfThisBatch) throw new AppError("E_NO_RESULT", "页面上是更早一次的结果，已不能再调整，请重新抠图");

  // The bytes that are compared are the very ones returned, so a change to the file after this
  // read can't slip in between.
  const source = await readInput(srcPath);
  if (await masks.isOf(maskIndex, source)) return source;
  throw new AppError("E_NO_RESULT", "原图在去背景之后被换过或改过，请重新去背景");
}
