// The working folders of background removal. Only the run that made one knows of it.

import { rm } from "node:fs/promises";
import { join } from "node:path";
import { ensureFolder } from "@main/lib/files";
import { connectionState } from "@main/services/connection-state";
import { isRootPresent, libraryService } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { PROXY_FOLDER, proxyService } from "@main/services/proxy";
import { errorMessage } from "@shared/errors";

const CUTOUT_FOLDER = "convert-rb";

let lastCutoutTime = 0;

/** A new one for every request, so that the board can undo to an earlier cut-out. The pages may read it. */
export async function createCutoutDir(): Promise<string> {
  lastCutoutTime = Math.max(Date.now(), lastCutoutTime + 1);
  const name = `batch-${lastCutoutTime}`;
  const dir = join((await libraryCutoutRoot()) ?? fallbackCutoutRoot(), name);
  await ensureFolder(dir);
  return dir;
}

/** For the start-up. Never fails. */
export async function purgeRemoveBgLeftovers(): Promise<void> {
  for (const dir of [fallbackCutoutRoot(), await libraryCutoutRoot()]) await removeFolder(dir);
}

export async function removeFolder(dir: string | null | undefined): Promise<void> {
  if (!dir) return;
  await rm(dir, { recursive: true, force: true }).catch((error) =>
    logWarn("MAIN", `[removebg] 清理临时目录失败 ${dir}: ${errorMessage(error)}`),
  );
}

/**
 * Null also while the library's drive is away, where a new folder would start a second library, and while another
 * computer writes the library: each empties this folder at its start.
 */
async function libraryCutoutRoot(): Promise<string | null> {
  if (!libraryService.isConfigured() || connectionState.libraryOpenOn !== null) return null;
  if (!(await isRootPresent(libraryService.root()))) return null;
  return join(libraryService.root(), PROXY_FOLDER, CUTOUT_FOLDER);
}

function fallbackCutoutRoot(): string {
  return join(proxyService.fallbackProxyRoot(), CUTOUT_FOLDER);
}
