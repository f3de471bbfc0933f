import { extname, parse } from "node:path";
import { pathExists } from "@main/lib/files";
import { OutputFolder } from "@main/modules/batch";
import { assertOwnPicture, assertRootExists, resolveLibraryFile } from "@main/services/library";
import { logInfo, logWarn } from "@main/services/logger";
import { settleInterruptedSwap } from "@main/services/swap";
import { errorMessage } from "@shared/errors";
import { sanitizeFilename } from "@shared/filename";
import type { IpcArgs, IpcData } from "@shared/ipc";
import type { FileFailure } from "@shared/types";
import { requireRoot } from "../archived-files";
import { listEntriesByIds, listEntriesByNames } from "./export-repo";

type ExportResult = Required<IpcData<"images:export">>;

/** Copies images into a folder under their item codes, over earlier copies. */
export async function exportImages(request: IpcArgs<"images:export">[0]): Promise<ExportResult> {
  const { outputDir, ids, names, scope } = request;
  const root = await requireRoot();
  await settleInterruptedSwap();
  const output = await OutputFolder.open(outputDir, []);

  const entries = ids?.length ? listEntriesByIds(ids, scope ?? {}) : listEntriesByNames(names ?? []);
  /** By code and design: older libraries may give one code to two, and a list may name one twice. */
  const copies = new Map<string, string>();
  const paths: string[] = [];
  const notFound: string[] = [];
  const failed: FileFailure[] = [];
  for (const { exportName, filePath } of entries) {
    try {
      const source = filePath && resolveLibraryFile(root, filePath);
      if (source && (await pathExists(source))) {
        await assertOwnPicture(root, filePath);
        const key = `${exportName}\n${filePath}`;
        const path = copies.get(key) ?? (await exportOne(source, exportName, output));
        copies.set(key, path);
        paths.push(path);
      } else {
        // The drive may have gone since the export began.
        assertRootExists(root);
        notFound.push(exportName);
      }
    } catch (error) {
      logWarn("MAIN", `[gallery] 导出图片失败 ${exportName}: ${errorMessage(error)}`);
      failed.push({ file: exportName, error: errorMessage(error) });
    }
  }
  logInfo("MAIN", `[gallery] 导出图片：${paths.length}/${entries.length}`);
  return { exported: paths.length, notFound, failed, paths };
}

async function exportOne(source: string, exportName: string, output: OutputFolder): Promise<string> {
  // Group codes of older versions may hold any character.
  const { name: stem, ext } = parse(sanitizeFilename(exportName + (extname(source) || ".jpg")));
  // The folder may be one of the library's, where another design can have the name.
  const name = output.claimForCopy(stem, ext, source);
  await output.copy(name, source);
  return output.pathOf(name);
}
