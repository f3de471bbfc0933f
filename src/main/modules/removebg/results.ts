// What the user can do with the results of the last batch.

import { join } from "node:path";
import { assertOutputName, OutputFolder, readInput } from "@main/modules/batch";
import { cutoutFormat, removeBgService, STALE_MASK_MESSAGE } from "@main/services/removebg";
import { AppError } from "@shared/errors";
import { sanitizeFilename } from "@shared/filename";
import type { IpcArgs } from "@shared/ipc";
import { shell } from "@shell/index";
import { maskPath } from "./folders";
import { type FinishedBatch, removeBgModuleState } from "./state";

type PreviewRequest = IpcArgs<"removebg:retune-preview">[0];
type SaveRequest = IpcArgs<"removebg:retune-save">[0];

export async function previewRetune({ srcPath, maskIndex, tune, maxEdge }: PreviewRequest): Promise<string> {
  const maskFile = maskOf(lastBatch("mask 缓存不存在（应用重启后失效），请重新处理"), srcPath, maskIndex);
  return removeBgService.retunePreview(await readInput(srcPath), maskFile, tune, maxEdge);
}

/** A change of format changes the extension; the file with the old one stays. */
export async function saveRetune(request: SaveRequest): Promise<{ outputName: string }> {
  const { srcPath, maskIndex, tune } = request;
  const batch = lastBatch("没有可保存的去背景结果");
  assertOutputName(request.outputName, batch.outputs);
  const maskFile = maskOf(batch, srcPath, maskIndex);
  const bytes = await removeBgService.retune(await readInput(srcPath), maskFile, tune);

  // The new name may be that of a source, or of another source's result.
  const { outputDir } = batch.summary;
  const otherResults = batch.outputs
    .filter((written) => written.maskIndex !== maskIndex)
    .map(({ outputName }) => join(outputDir, outputName));
  const output = await OutputFolder.open(outputDir, [...batch.paths, ...otherResults]);
  const stem = sanitizeFilename(request.outputName.replace(/\.(png|jpe?g)$/i, ""));
  const outputName = output.claim(stem, `.${cutoutFormat(tune)}`);
  batch.outputs.push({ outputName, maskIndex });
  await output.write(outputName, bytes);
  return { outputName };
}

export function revealOutput(name: string): Promise<void> {
  const { summary, outputs } = lastBatch("没有可定位的去背景结果");
  assertOutputName(name, outputs);
  return shell.system.revealFile(join(summary.outputDir, name));
}

function lastBatch(whenNone: string): FinishedBatch {
  if (!removeBgModuleState.lastBatch) throw new AppError("E_NO_RESULT", whenNone);
  return removeBgModuleState.lastBatch;
}

function maskOf({ summary, maskDir }: FinishedBatch, srcPath: string, maskIndex: number): string {
  if (!Number.isInteger(maskIndex) || maskIndex < 0) throw new AppError("E_PARAM", "非法的缓存序号");
  // The page may still show an older batch, and a mask of the same size would cut the wrong shape unnoticed.
  const isOfThisBatch = summary.items.some(
    (item) => item.maskIndex === maskIndex && item.srcPath === srcPath,
  );
  if (!isOfThisBatch) throw new AppError("E_NO_RESULT", STALE_MASK_MESSAGE);
  return maskPath(maskDir, maskIndex);
}
