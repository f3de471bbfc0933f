import { copyFile } from "node:fs/promises";
import { extname, resolve } from "node:path";
import { createFileAtomically, pathExists } from "@main/lib/files";
import { fsGuardService } from "@main/services/fs-guard";
import { assertRootExists, resolveLibraryFile } from "@main/services/library";
import { logInfo, logWarn } from "@main/services/logger";
import { settleInterruptedSwap } from "@main/services/swap";
import { errorMessage } from "@shared/errors";
import { sanitizeFilename } from "@shared/filename";
import type { IpcArgs, IpcData } from "@shared/ipc";
import { requireRoot } from "../archived-files";
import { type ExportEntry, listEntriesByIds, listEntriesByNames } from "./export-repo";

type ExportResult = Required<IpcData<"images:export">>;

/** Copies images into a folder under their item codes. What cannot be copied is named in `notFound`. */
export async function exportImages(request: IpcArgs<"images:export">[0]): Promise<ExportResult> {
  const { outputDir, ids, names, scope } = request;
  const root = requireRoot();
  // With the drive unplugged, each file would be reported as missing.
  assertRootExists(root);
  await settleInterruptedSwap();
  await fsGuardService.ensureOutputWritable(outputDir);

  const entries = ids?.length ? listEntriesByIds(ids, scope ?? {}) : listEntriesByNames(names ?? []);
  const paths: string[] = [];
  const notFound: string[] = [];
  for (const entry of entries) {
    const path = await exportOne(root, entry, outputDir);
    if (path) paths.push(path);
    else notFound.push(entry.exportName);
  }
  logInfo("MAIN", `[gallery] 导出图片：${paths.length}/${entries.length}`);
  return { exported: paths.length, notFound, paths };
}

async function exportOne(root: string, entry: ExportEntry, outputDir: string): Promise<string | null> {
  const { exportName, filePath } = entry;
  const source = filePath && resolveLibraryFile(root, filePath);
  if (!source || !(await pathExists(source))) return null;

  // Group codes of older versions may hold any character.
  const target = resolve(outputDir, sanitizeFilename(exportName + (extname(source) || ".jpg")));
  try {
    // Half a design must never lie in the folder that the seller uploads, nor replace an earlier export.
    await createFileAtomically(target, (tempPath) => copyFile(source, tempPath));
    return target;
  } catch (error) {
    logWarn("MAIN", `[gallery] 导出图片失败 ${exportName}: ${errorMessage(error)}`);
    return null;
  }
}
