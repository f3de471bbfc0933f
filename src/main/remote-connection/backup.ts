// Connecting overwrites this machine's library, and this file makes that reversible at every instant. Its
// callers take turns and keep other writes away.

import { rename, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { isRegularFile } from "@main/lib/files";
import { retryWhileHeld } from "@main/lib/held-files";
import { dbService } from "@main/services/db";
import { describeError, logError, logInfo, logWarn } from "@main/services/logger";
import { vectorStore } from "@main/services/vector";
import type { RemoteBackupStatus } from "@shared/api";
import { AppError, errorMessage } from "@shared/errors";
import { shell } from "@shell/index";
import { backupIdOf, flushFolder, readBackupFile, tablePayloads, writeBackupFile } from "./backup-file";
import { EMPTY_LIBRARY, HOST_COPY, replaceLibrary, setTablesHold, tablesHold } from "./library-data";

/** Stands for the backup of a partner that had none: empty tables are all of its data. */
const NO_BACKUP_ID = "no-backup";

const backupPath = () => join(shell.info.userDataDir, "local-data-backup.json");
const unfinishedBackupPath = () => `${backupPath()}.tmp`;
const markerPath = () => join(shell.info.userDataDir, "local-data-restore.pending");

/** A restore has begun and not cleared up after itself. A folder of that name is not of our making. */
export function isRestorePending(): boolean {
  return isRegularFile(markerPath());
}

export function hasSomethingToRestore(): boolean {
  return tablesHold() === HOST_COPY || isRestorePending() || isRegularFile(backupPath());
}

export async function backupStatus(): Promise<RemoteBackupStatus> {
  if (await areLeftOvers().catch(() => false)) return { available: false, savedAt: null };
  const stats = await stat(backupPath()).catch(() => null);
  return { available: hasSomethingToRestore(), savedAt: stats?.mtime.toISOString() ?? null };
}

/** A backup that is still needed is never replaced: the tables may by now hold a host's copy. */
export async function backupLocalData(): Promise<void> {
  try {
    if (await areLeftOvers()) await removeFiles();
    // What has been archived since that restore failed is in no backup.
    if (isRestorePending() && tablesHold() !== HOST_COPY) {
      throw new Error(`上一次的备份尚未恢复，请先恢复本机备份（${backupPath()}）`);
    }
    if (isRegularFile(backupPath()) || tablesHold() === HOST_COPY) {
      return logInfo("MAIN", "[remote] 本机数据备份已存在，保留原备份");
    }
    await writeBackup();
    logInfo("MAIN", "[remote] 本机数据已备份（断开连接后自动恢复）");
  } catch (error) {
    await removeUnfinishedBackup();
    const { message, stack } = describeError(error);
    logError("MAIN", `[remote] 本机数据备份失败，取消进入从机模式: ${message}`, stack);
    throw new AppError(
      "E_REMOTE_BACKUP_FAILED",
      `无法备份本机数据，已取消进入协作模式（本机数据未被改动）：${message}`,
    );
  }
}

/** After a failure the backup and the marker stay, and the next start tries again before anything else. */
export async function restoreLocalData(reason: string): Promise<void> {
  try {
    if (!(await areLeftOvers())) await importBackup(reason);
  } catch (error) {
    const { message, stack } = describeError(error);
    logError("MAIN", `[remote] 本机备份恢复失败（保留待恢复标记，备份文件保留）: ${message}`, stack);
    await dropHostCopy();
    throw new Error(`本机数据恢复失败：${message}（备份文件保留于 ${backupPath()}，可重试恢复）`);
  }
  await removeFiles().catch((error) => {
    logWarn("MAIN", `[remote] 清理已恢复的备份失败（下次启动重试）: ${errorMessage(error)}`);
  });
}

export async function restoreAfterFailedImport(cause: unknown): Promise<void> {
  logWarn("MAIN", `[remote] 快照导入失败，开始回滚本机数据: ${errorMessage(cause)}`);
  try {
    await restoreLocalData(`快照导入失败回滚：${errorMessage(cause)}`);
  } catch (error) {
    const { message, stack } = describeError(error);
    logError("MAIN", `[remote] 快照失败回滚未完成: ${message}`, stack);
    throw new AppError(
      "E_REMOTE_BACKUP_FAILED",
      `没能载入主机的图库，本机数据也还没有恢复：${message}。备份已保留，重启应用会自动重试（也可在「设置 → 多人协作」中恢复本地备份）。`,
    );
  }
}

/** What a kill in mid-write has left; it can be hundreds of megabytes. */
export function removeUnfinishedBackup(): Promise<void> {
  return rm(unfinishedBackupPath(), { force: true }).catch(() => {});
}

/**
 * Whether the tables hold this machine's library already: the backup was imported, or its overwrite never
 * came. Acting on such files would throw away whatever has been archived since.
 */
async function areLeftOvers(): Promise<boolean> {
  const content = tablesHold();
  if (content === "" || content === HOST_COPY) return false;
  return !isRegularFile(backupPath()) || content === (await backupIdOf(backupPath()));
}

async function writeBackup(): Promise<void> {
  const tables = await dbService.exportSnapshot();
  await dbService.assertRestorable(tablePayloads(tables));
  await writeBackupFile(unfinishedBackupPath(), tables, vectorStore.exportAll());
  setTablesHold(await backupIdOf(unfinishedBackupPath()));
  await retryWhileHeld(() => rename(unfinishedBackupPath(), backupPath()));
  await flushFolder(shell.info.userDataDir);
}

async function importBackup(reason: string): Promise<void> {
  await markRestorePending(reason);
  if (!isRegularFile(backupPath())) {
    await replaceLibrary(EMPTY_LIBRARY, NO_BACKUP_ID);
    return logInfo("MAIN", "[remote] 无本机备份，快照数据已清空（回到空本机库）");
  }
  await replaceLibrary(await readBackupFile(backupPath()), await backupIdOf(backupPath()));
  logInfo("MAIN", `[remote] 本机数据已自动恢复（${reason}）`);
}

async function markRestorePending(reason: string): Promise<void> {
  try {
    await writeFile(markerPath(), JSON.stringify({ at: new Date().toISOString(), reason }));
  } catch (error) {
    logWarn("MAIN", `[remote] 写入待恢复标记失败（将继续尝试恢复）: ${errorMessage(error)}`);
  }
}

/**
 * Another machine's records must not pass for this one's; anything else in the tables is the user's. The empty
 * tables stay a read-only copy: what was archived into them would be wiped by the restore that is still owed.
 */
async function dropHostCopy(): Promise<void> {
  try {
    if (tablesHold() === HOST_COPY) await replaceLibrary(EMPTY_LIBRARY, HOST_COPY);
  } catch (error) {
    logWarn("MAIN", `[remote] 清空主机快照失败（图库保持只读）: ${errorMessage(error)}`);
  }
}

/** The marker goes first: alone, it would ask for the tables to be emptied. */
async function removeFiles(): Promise<void> {
  for (const path of [markerPath(), backupPath()]) if (isRegularFile(path)) await rm(path, { force: true });
}
