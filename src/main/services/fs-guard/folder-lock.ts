import { execFile } from "node:child_process";
import { rename } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { logError } from "@main/services/logger";
import { errorCode, errorMessage } from "@shared/errors";
import { shell } from "@shell/index";

const LSOF_TIMEOUT_MS = 3000;
/** A virus scanner or the indexer may hold a folder for a moment after it was renamed. */
const RENAME_BACK_PAUSES_MS = [50, 200, 500, 1000];

export interface LockCheckResult {
  locked: boolean;
  /** The programs that hold files open; empty when they are unknown. */
  holders: string[];
}

export async function checkFolderLock(dir: string): Promise<LockCheckResult> {
  // An empty path would resolve to the working folder.
  if (!dir.trim()) return { locked: false, holders: [] };

  const folder = resolve(dir);
  const hasLsof = shell.info.platform === "darwin" || shell.info.platform === "linux";
  const holders = hasLsof ? await listHolders(folder) : null;
  if (holders) return { locked: holders.length > 0, holders };
  return { locked: !(await canBeRenamed(folder)), holders: [] };
}

/** Null when `lsof` is missing or too slow. */
function listHolders(folder: string): Promise<string[] | null> {
  return new Promise((answer) => {
    // Stuck on a dead network share, `lsof` outlives even the signal that ends it.
    const timer = setTimeout(answer, LSOF_TIMEOUT_MS, null);
    execFile("lsof", ["+D", folder], { timeout: LSOF_TIMEOUT_MS }, (error, output) => {
      clearTimeout(timer);
      // Its exit code says nothing: it is 1 as soon as one file of the folder is not open.
      const hasAnswered = !error || typeof error.code === "number" || output !== "";
      answer(hasAnswered ? programNames(output) : null);
    });
  });
}

function programNames(lsofOutput: string): string[] {
  const [_headings, ...openFiles] = lsofOutput.split("\n");
  return [...new Set(openFiles.flatMap((line) => line.match(/\S+/) ?? []))];
}

/** Windows refuses to rename a folder in which a file is open. */
async function canBeRenamed(folder: string): Promise<boolean> {
  const probe = join(dirname(folder), `.${basename(folder)}.probe-${Date.now()}`);
  try {
    await rename(folder, probe);
  } catch (error) {
    return errorCode(error) === "ENOENT";
  }
  return renameBack(probe, folder, RENAME_BACK_PAUSES_MS);
}

async function renameBack(
  probe: string,
  folder: string,
  [pauseMs, ...laterPauses]: number[],
): Promise<boolean> {
  try {
    await rename(probe, folder);
    return true;
  } catch (error) {
    if (pauseMs !== undefined) return sleep(pauseMs).then(() => renameBack(probe, folder, laterPauses));

    const notice = `文件夹未能恢复原名，请手动将 ${probe} 改回 ${folder}`;
    logError("MAIN", `[fs-guard] ${notice}: ${errorMessage(error)}`);
    void shell.dialogs.showError("文件夹检查失败", notice);
    return false;
  }
}
