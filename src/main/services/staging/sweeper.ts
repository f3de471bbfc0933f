import { readdirSync, rmSync } from "node:fs";
import { rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { describeError, logError, logInfo, logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import { shell } from "@shell/index";
import { stageRoot } from "./paths";
import { isHeld, sweepSessions } from "./sessions";

export const TEMP_ARTIFACT_MAX_IDLE_MS = 2 * 60 * 60_000;
const SWEEP_INTERVAL_MS = 10 * 60_000;

type Sweep = (maxIdleMs: number) => unknown;

/** When each export folder was last written to or fetched from: infinitely late while it is being filled. */
const exportDirs = new Map<string, number>();
let sweepHolders: Sweep | undefined;
let timer: NodeJS.Timeout | undefined;

/** Returns the function that declares the folder complete, from which on its idle time counts. */
export function registerExportTmpDir(dir: string): () => void {
  exportDirs.set(dir, Infinity);
  return () => void exportDirs.set(dir, Date.now());
}

/** Counts as activity of the export folder that the file lies in, if it does. */
export function touchExportTmpDir(path: string): void {
  const lastActiveAt = exportDirs.get(dirname(path));
  if (lastActiveAt !== undefined) exportDirs.set(dirname(path), Math.max(lastActiveAt, Date.now()));
}

/**
 * Removes what earlier runs left behind: staged files, exports, masks, unpacked packages. For the start-up,
 * when nothing but a held staging folder can be referred to. Never fails.
 */
export function purgeTempArtifacts(): void {
  const staged = pathsIn(stageRoot());
  // A partner's page may still need what an earlier run has staged for it.
  for (const path of staged.some(isHeld) ? staged.filter((path) => !isHeld(path)) : [stageRoot()]) {
    purgeStaged(path);
  }
  for (const path of pathsIn(shell.info.tempDir)) {
    if (basename(path).startsWith("gravomi-") && path !== stageRoot()) purgeFolder(path);
  }
}

/** `holders` begins every pass: it ends whatever idly holds a staging folder. Returns the function that stops it. */
export function startTempSweeper(holders?: Sweep): () => void {
  stopTempSweeper();
  sweepHolders = holders;
  let lastTurnAt = Date.now();
  const sweep = () => {
    // After a night's sleep everything looks idle, even the boards that are open: they get a turn to speak up.
    const hasSlept = Date.now() - lastTurnAt > 2 * SWEEP_INTERVAL_MS;
    lastTurnAt = Date.now();
    if (!hasSlept) sweepStaleTempArtifacts(TEMP_ARTIFACT_MAX_IDLE_MS).catch(() => {});
  };
  timer = setInterval(sweep, SWEEP_INTERVAL_MS).unref();
  return stopTempSweeper;
}

export function stopTempSweeper(): void {
  clearInterval(timer);
}

/** Returns how many folders it removed. */
export async function sweepStaleTempArtifacts(maxIdleMs: number): Promise<number> {
  sweepHolders?.(maxIdleMs);
  const activeBefore = Date.now() - maxIdleMs;
  return (await sweepSessions(activeBefore)) + (await sweepExportDirs(activeBefore));
}

async function sweepExportDirs(activeBefore: number): Promise<number> {
  let removed = 0;
  for (const [dir, lastActiveAt] of exportDirs) {
    if (lastActiveAt >= activeBefore) continue;
    try {
      await rm(dir, { recursive: true, force: true });
      exportDirs.delete(dir);
      removed++;
      logInfo("MAIN", `[import] 清扫过期导出临时目录: ${dir}`);
    } catch (error) {
      logWarn("MAIN", `[import] 清扫导出临时目录失败 ${dir}: ${errorMessage(error)}`);
    }
  }
  return removed;
}

function purgeStaged(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true });
    logInfo("MAIN", `[import] staging 遗留目录已回收: ${path}`);
  } catch (error) {
    const { message, stack } = describeError(error);
    logError("MAIN", `[import] 回收 staging 遗留目录失败: ${message}`, stack);
  }
}

function pathsIn(folder: string): string[] {
  try {
    return readdirSync(folder).map((name) => join(folder, name));
  } catch {
    return [];
  }
}

function purgeFolder(dir: string): void {
  try {
    rmSync(dir, { recursive: true, force: true });
    logInfo("MAIN", `[import] 导出临时目录已回收: ${dir}`);
  } catch (error) {
    logError("MAIN", `[import] 回收导出临时目录失败 ${dir}: ${errorMessage(error)}`);
  }
}
