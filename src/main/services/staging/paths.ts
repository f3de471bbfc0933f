import { randomInt } from "node:crypto";
import { basename, dirname, join, relative, resolve } from "node:path";
import { isReallyInside, resolveRealPath } from "@main/services/lan-path-guard";
import { shell } from "@shell/index";

const STAGE_DIR_PREFIX = "stg-";

/** The folders, directly in the temporary folder, into which a host exports for its partners. */
export const DEDUPE_EXPORT_TMP_PREFIX = "gravomi-dedupe-export-";
export const GALLERY_EXPORT_TMP_PREFIX = "gravomi-gallery-export-";
export const CONVERT_EXPORT_TMP_PREFIX = "gravomi-convert-export-";
const EXPORT_TMP_PREFIXES = [
  DEDUPE_EXPORT_TMP_PREFIX,
  GALLERY_EXPORT_TMP_PREFIX,
  CONVERT_EXPORT_TMP_PREFIX,
] as const;

export function stageRoot(): string {
  return join(shell.info.tempDir, "gravomi-import");
}

/** Only a path: nothing is created. */
export function pickStageDir(): string {
  const suffix = Array.from({ length: 6 }, () => randomInt(36).toString(36)).join("");
  return join(stageRoot(), `${STAGE_DIR_PREFIX}${Date.now()}-${suffix}`);
}

/** The folder need not exist. */
export function isValidStageDir(dir: string): boolean {
  return basename(resolve(dir)).startsWith(STAGE_DIR_PREFIX) && isReallyInside(dir, stageRoot());
}

/** Whether a temporary path may be served to the pages and to partners. */
export function isSharedTempPath(absPath: string): boolean {
  if (isValidStageDir(absPath)) return true;
  if (isValidStageDir(dirname(absPath))) return isReallyInside(absPath, stageRoot());

  const { tempDir } = shell.info;
  if (!isReallyInside(absPath, tempDir)) return false;
  return hasExportPrefix(relative(resolveRealPath(tempDir) ?? tempDir, resolveRealPath(absPath) ?? absPath));
}

function hasExportPrefix(pathInTempDir: string): boolean {
  return EXPORT_TMP_PREFIXES.some((prefix) => pathInTempDir.startsWith(prefix));
}
