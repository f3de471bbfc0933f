/*
 * Decides and words what surrounds an export, and keeps no state of its own. Before the start,
 * boards, size, bleed and format yield a refusal or null, and the preferences become the task's
 * parameters, from which the coming file names are foretold as well. After the end, a task result
 * becomes one report for the toast. Both kinds of report put failed boards first and call a failed
 * pass an error even though the files exist. They differ in what they count: files exported here,
 * or files fetched from the host.
 */
import { checkedBleed } from "@shared/bleed";
import { MIB } from "@shared/bytes";
import { shapeCuts } from "@shared/clip-shape";
import { errorMessage } from "@shared/errors";
import { boardOutputStem } from "@shared/output-names";
import type {
  BleedSpec,
  BoardItem,
  ConvertExportParams,
  ConvertExportTaskResult,
  ConvertSession,
  OutputFormat,
  PixelSize,
} from "@shared/types";
import type { ToolbarPrefs } from "../preferences";
import { formatSize } from "../rules";

export const PNG_REQUIRED = "启用异形裁切后必须导出 PNG（JPG 无法保留透明四角）";

/**
 * One board that is cut at this target size is enough. An empty selection gives false.
 */
export function hasClipShapeNonSquare(boards: BoardItem[], target: PixelSize): boolean {
  return boards.some(({ clipShape }) => shapeCuts(clipShape, target));
}

/** Why these boards cannot be exported so. The task checks the bleed too, but only once its turn has come. */
export function exportRefusal(
  boards: BoardItem[],
  target: PixelSize,
  bleed: BleedSpec,
  format: OutputFormat,
): string | null {
  // The format is tested before the bleed, so boards that fail both tests get the PNG message.
  if (format !== "png" && hasClipShapeNonSquare(boards, target)) return PNG_REQUIRED;
  try {
    // checkedBleed reports a bad bleed by throwing. Its return value is not needed here, only
    // whether it gets through.
    checkedBleed(bleed, boards, target);
    return null;
  } catch (error) {
    return errorMessage(error);
  }
}

/**
 * A pass that is switched off is sent as undefined, whatever scale or threshold is still stored
 * for it. `cpMB` may be a fraction, hence the rounding to whole bytes.
 */
export function exportOptions(prefs: ToolbarPrefs) {
  return {
    format: prefs.format,
    filenameTemplate: prefs.template,
    superRes: prefs.srOn ? { scale: prefs.srScale, mode: prefs.srMode } : undefined,
    compress: prefs.cpOn ? { thresholdBytes: Math.round(prefs.cpMB * MIB) } : undefined,
  } satisfies Partial<ConvertExportParams>;
}

/** What the task will call its files, and the pictures that it spares. */
export function foretellOutputs(session: ConvertSession, boards: BoardItem[], prefs: ToolbarPrefs) {
  // The stem depends on `index`, the position in the given list, so `boards` must have the order
  // in which they are submitted. The input paths cover the whole session, not just the given
  // boards.
  const { format, filenameTemplate } = exportOptions(prefs);
  return {
    names: boards.map(
      ({ name: filename }, index) =>
        `${boardOutputStem({ filenameTemplate }, session, { filename, index })}.${format}`,
    ),
    inputPaths: [...session.items, ...boards].map(({ srcPath }) => srcPath),
  };
}

export interface Report {
  kind: "success" | "error";
  message: string;
}

/**
 * `kind` can be "error" while the message still says how many were exported: that is a run whose
 * files exist but where a pass failed for some of them.
 */
export function localReport(result: ConvertExportTaskResult): Report {
  const { exported, outputDir, deliver } = result;
  const bleedNote = deliver ? `（交付 ${formatSize(deliver)}，含出血）` : "";
  const message = `已导出 ${exported} 张图片${passNotes(result)}${bleedNote}到 ${outputDir}`;
  return failedBoards(result, exported) ?? { kind: failedPassNotes(result) ? "error" : "success", message };
}

/**
 * With 3 enlarged, 1 failed and no compression asked, this gives “（放大成功 3，放大失败 1）” and nothing for
 * the second pass.
 */
function passNotes(result: ConvertExportTaskResult): string {
  return (
    passNote("放大成功", result.superResSucceeded, "放大失败", result.superResFailed) +
    passNote("压缩达标", result.compressSucceeded, "压缩失败", result.compressFailed)
  );
}

/** Empty unless a file was left smaller in pixels, or larger in bytes, than was asked. */
function failedPassNotes(result: ConvertExportTaskResult): string {
  // Undefined and 0 both count as no failure. A single failure in either pass brings the notes of
  // both.
  return result.superResFailed || result.compressFailed ? passNotes(result) : "";
}

function passNote(
  succeededText: string,
  succeeded: number | undefined,
  failedText: string,
  failed = 0,
): string {
  // Undefined means that the result has no count for this pass, so it goes unmentioned. A count of
  // 0 is still reported.
  if (succeeded === undefined) return "";
  return `（${succeededText} ${succeeded}${failed > 0 ? `，${failedText} ${failed}` : ""}）`;
}

/** Of an export that ran on the host, after its files were fetched into `folder`. */
export function partnerReport(
  result: ConvertExportTaskResult,
  { downloaded, failed }: { downloaded: number; failed: string[] },
  folder: string,
): Report {
  // The order of these tests sets which trouble is told: failed boards, then failed fetches, then
  // an export that brought no file at all.
  const failure = failedBoards(result, downloaded);
  if (failure) return failure;
  const notes = failedPassNotes(result);
  if (failed.length > 0) {
    return {
      kind: "error",
      message: `导出完成：${failed.length} 张从主机取回失败，成功 ${downloaded} 张${notes}`,
    };
  }
  if (downloaded === 0)
    return { kind: "error", message: "导出完成但主机未返回任何文件，请检查与主机的连接后重试" };
  return { kind: notes ? "error" : "success", message: `已导出 ${downloaded} 张图片${notes}到 ${folder}` };
}

/**
 * Only the first failure is named, with its error, while the count covers them all. Undefined lets
 * the caller go on to its other cases.
 */
function failedBoards(result: ConvertExportTaskResult, succeeded: number): Report | undefined {
  const { failed } = result;
  if (!failed[0]) return undefined;
  const { file, error } = failed[0];
  return {
    kind: "error",
    message: `导出完成：成功 ${succeeded} 张，失败 ${failed.length} 张（${file}：${error}）${failedPassNotes(result)}`,
  };
}
