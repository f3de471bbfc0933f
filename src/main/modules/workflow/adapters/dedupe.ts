import { stat } from "node:fs/promises";
import { OutputFolder } from "@main/modules/batch";
import { dedupeService, submitDedupeTask } from "@main/modules/dedupe";
import { collectKeptFiles } from "@shared/dedupe";
import type { DedupeExportParams, DedupeFile, DedupeResultV2, ScannedFile } from "@shared/types";
import { GONE, leaveBehind, type NodeAdapter, type NodeContext, requireImages, scanInput } from "./adapter";

const NO_RESULT = "没有可导出的去重结果，请先运行去重";

export const dedupeAdapter: NodeAdapter = {
  async run(context) {
    await requireImages(context);
    const check = submitDedupeTask({ folder: context.inputDir, mode: "self" });
    const { scannedAt, failed } = await context.follow(check);
    leaveBehind(context, failed);
    return { resultId: scannedAt };
  },

  /**
   * The service holds one result for everybody. The review may have replaced the node's own by comparing
   * copies of the kept images with the archive, and any other check may have replaced it too.
   */
  async finalize(context, decision) {
    const { outputDir, waitHandle, leftBehind } = context;
    const { exclude = [], scannedAt }: Partial<DedupeExportParams> = decision ?? {};
    const result = dedupeService.requireResult(scannedAt);
    const files = await scanInput(context);
    const isOwn = result.scannedAt === waitHandle?.resultId;
    if (!isOwn && !coversEnough(result, files)) throw new Error(NO_RESULT);

    // The node's own result need not prove itself by files that the seller has excluded, and may have deleted.
    const compared = await matchCandidates(collectKeptFiles(result, isOwn ? exclude : []), files, leftBehind);
    leaveBehind(context, result.failed);
    for (const { filename } of compared) leftBehind.delete(filename);

    const excluded = new Set(exclude);
    const kept = compared.filter(({ filename }) => !excluded.has(filename));
    const folder = await OutputFolder.open(outputDir, []);
    for (const { filename, path } of kept) await folder.copy(filename, path);
    // Nobody reviews it any more, while the one that took its place is still on the page.
    if (!isOwn && waitHandle) dedupeService.clearResult(waitHandle.resultId);
    return `保留 ${kept.length} 张`;
  },
};

/** Only the review's second step may leave images out. Another check of a part would lose the rest unseen. */
function coversEnough({ mode, total }: DedupeResultV2, inputs: ScannedFile[]): boolean {
  return mode === "gallery" ? total > 0 : total === inputs.length;
}

/** The node's own files that the result is about. One stranger, and it is the result of another batch. */
async function matchCandidates(
  candidates: DedupeFile[],
  inputs: ScannedFile[],
  leftBehind: NodeContext["leftBehind"],
): Promise<ScannedFile[]> {
  const inputsByName = new Map(inputs.map((input) => [input.filename, input]));
  const matched: ScannedFile[] = [];
  for (const { file, path } of candidates) {
    const input = inputsByName.get(file);
    const candidate = await stat(path).catch(() => null);
    if (!candidate) leftBehind.set(file, GONE);
    else if (input?.sizeBytes !== candidate.size) throw new Error(NO_RESULT);
    else matched.push(input);
  }
  return matched;
}
