import { constants, mkdir, rmdir } from "node:fs/promises";
import { basename, join, parse } from "node:path";
import { toCsv } from "@main/lib/csv";
import { copyAsWritable, writeFileAtomically } from "@main/lib/files";
import { fileTimeStamp } from "@main/lib/local-time";
import { forEachInSlices } from "@main/lib/time-slice";
import { fsGuardService } from "@main/services/fs-guard";
import { logWarn } from "@main/services/logger";
import { AppError, errorCode, errorMessage } from "@shared/errors";
import { EXPORT_GROUP_META } from "@shared/infringement-groups";
import type { IpcData } from "@shared/ipc";
import type {
  InfringementExportImagesParams,
  InfringementExportResultsParams,
  InfringementResultItem,
} from "@shared/types";
import { asOfNow } from "../detection/as-of-now";
import { DesignFile } from "../detection/design-file";
import * as riskStore from "../risk-store";
import { RESULT_HEADERS, resultRows } from "./result-csv";

type ExportedImage = InfringementExportImagesParams["items"][number];

export async function exportResults(
  params: InfringementExportResultsParams,
): Promise<IpcData<"infringement:export-results">> {
  const { format, outputDir, scannedAt } = params;
  if (params.items.length === 0) throw new AppError("E_NO_TARGET", "没有可导出的检测结果");
  await fsGuardService.ensureOutputWritable(outputDir);

  const items = asOfNow(params.items);
  const { extension, text, rows } = format === "json" ? await asJson(items, scannedAt) : asCsv(items);
  const filePath = join(outputDir, `侵权检测_${stampOf(scannedAt)}.${extension}`);
  await writeFileAtomically(filePath, text);
  return { filePath, rows };
}

export async function exportImages(
  params: InfringementExportImagesParams,
): Promise<IpcData<"infringement:export-images">> {
  const { items, organizeByGroup, scannedAt } = params;
  if (items.length === 0) throw new AppError("E_NO_TARGET", "没有可导出的图片");
  await fsGuardService.ensureOutputWritable(params.outputDir);

  // Never the folder of an earlier export: rejected designs would land among those that are ready to be listed.
  const outputDir = await createUnique(params.outputDir, `侵权检测图片_${stampOf(scannedAt)}`, mkdir);
  const errors: string[] = [];
  const listed = riskStore.matchContents(items.map(({ sha256 }) => sha256));
  for (const image of items) {
    const { group, sha256 } = image;
    const subfolder = organizeByGroup ? basename(EXPORT_GROUP_META[group]?.dir ?? group) : "";
    if (group === "ready" && isRejectedNow(sha256, listed.has(sha256)))
      errors.push(`图片已列入风险库，或已确认有风险：${image.path}`);
    else await copyChecked(image, outputDir, subfolder).catch((error) => errors.push(errorMessage(error)));
  }

  const failed = errors.length;
  if (failed === items.length) {
    await rmdir(outputDir).catch(() => {});
    throw new AppError("E_FS_WRITE", `图片复制失败：${errors.at(-1) || "源文件不可读"}`);
  }
  if (failed > 0) logWarn("MAIN", `[infringement:export-images] ${failed} 张图片复制失败：${errors.at(-1)}`);
  return { copied: items.length - failed, failed, outputDir };
}

/** The page may have been open since before the entry was made, or the review. */
function isRejectedNow(sha256: string, isListed: boolean): boolean {
  const review = riskStore.getCurrentResult(sha256)?.review;
  return review === "risk" || (isListed && review !== "safe");
}

/** A past check can be opened weeks later, when its path may hold a design that nobody has checked. */
export async function copyChecked(
  { path, filename, sha256 }: Omit<ExportedImage, "group">,
  folder: string,
  subfolder = "",
): Promise<void> {
  if ((await DesignFile.open(path)).sha256 !== sha256) throw new Error(`图片在检测之后已被修改：${path}`);
  const target = join(folder, subfolder);
  // The folder itself is not made anew: it may have been renamed meanwhile.
  if (subfolder)
    await mkdir(target).catch((error) => {
      if (errorCode(error) !== "EEXIST") throw error;
    });
  await copyInto(target, path, filename);
}

/** Creates the folder if need be. */
export async function copyUnique(source: string, folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  await copyInto(folder, source, basename(source));
}

/** Copies under the first free name of "a.png", "a(1).png" and so on. */
async function copyInto(folder: string, source: string, filename: string): Promise<void> {
  await createUnique(folder, filename, (target) =>
    copyAsWritable(source, target, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE),
  );
}

/** Answers the path that `create` took. It must fail with EEXIST for one that is taken. */
async function createUnique(
  folder: string,
  filename: string,
  create: (path: string) => Promise<unknown>,
): Promise<string> {
  const { name, ext } = parse(filename);
  for (let number = 0; ; number++) {
    const target = join(folder, number === 0 ? `${name}${ext}` : `${name}(${number})${ext}`);
    try {
      await create(target);
      return target;
    } catch (error) {
      if (errorCode(error) !== "EEXIST") throw error;
    }
  }
}

async function asJson(items: InfringementResultItem[], scannedAt: string) {
  const withAnswers: object[] = [];
  await forEachInSlices(items, (item) => {
    withAnswers.push({ ...item, cloudRaw: riskStore.getCachedResult(item.sha256)?.cloudRaw ?? null });
  });
  const document = {
    scannedAt,
    exportedAt: new Date().toISOString(),
    total: items.length,
    items: withAnswers,
  };
  return { extension: "json", text: JSON.stringify(document, null, 2), rows: items.length };
}

function asCsv(items: InfringementResultItem[]) {
  const rows = items.flatMap(resultRows);
  return { extension: "csv", text: toCsv([RESULT_HEADERS, ...rows]), rows: rows.length };
}

function stampOf(scannedAt: string): string {
  return fileTimeStamp(new Date(Date.parse(scannedAt) || Date.now()));
}
