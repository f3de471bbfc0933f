// Joining a host, keeping its copy fresh, and leaving it.

import { ipcEvents } from "@main/ipc";
import { resumeRebuild } from "@main/modules/embedding";
import { type RemoteConnection, connectionState as state, status } from "@main/services/connection-state";
import { openLibrary } from "@main/services/library";
import { describeError, logError, logInfo, logWarn } from "@main/services/logger";
import { taskManager } from "@main/services/task";
import type { RemoteConnectParams, RemoteStatus } from "@shared/api";
import { AppError, errorMessage } from "@shared/errors";
import { backupLocalData, hasSomethingToRestore, restoreAfterFailedImport, restoreLocalData } from "./backup";
import { assertFeatures, assertOtherMachine, handshake, normalizeAddress } from "./handshake";
import { startHealthCheck, stopHealthCheck } from "./health";
import { HOST_COPY, replaceLibrary } from "./library-data";
import { type HostLibrary, hostGeneration, pullSnapshot } from "./pull";
import { forgetConnection, saveConnection } from "./saved-connection";
import { announceStatus } from "./status-events";

/** Everything that exchanges the library takes turns. This one never fails. */
let lastTurn: Promise<unknown> = Promise.resolve();
/** Aborted on leaving, so that nobody waits for a pull that is no longer wanted. */
let pulls = new AbortController();
let reconnecting: Promise<void> | undefined;
let reconnectFailWarned = false;
let nextRefresh: Promise<void> | undefined;
/** Of the host's library when it was copied. */
let copiedGeneration: number | null = null;

export async function connect(params: RemoteConnectParams): Promise<RemoteStatus> {
  const address = normalizeAddress(params);
  await assertOtherMachine(address);
  return inTurn((signal) => join(address, signal));
}

/** To be called in turn. */
export async function join(address: RemoteConnectParams, signal: AbortSignal): Promise<RemoteStatus> {
  // Asked before the pull too, so that nobody waits half a minute for this refusal.
  taskManager.assertIdle();
  const host = { ...address, serverInfo: await handshake(address, signal) };
  assertFeatures(host.serverInfo);
  const data = await pullSnapshot(host, signal);

  taskManager.assertIdle();
  // An earlier connection still fits its copy after a failure, and goes on.
  const fitsCopy = state.current !== null && state.snapshotActive;
  await importSnapshot(data, signal, { rollBack: !fitsCopy, alongside: () => saveConnection(host) });
  enter(host);
  logInfo("MAIN", `[remote] 已连接: ${host.baseUrl}（主机 v${host.serverInfo.appVersion}）`);
  return announceStatus();
}

/** Never fails: the outcome is the status. */
export async function reconnectNow(): Promise<RemoteStatus> {
  reconnecting ??= inTurn(reconnect).finally(() => {
    reconnecting = undefined;
  });
  await reconnecting;
  return status();
}

/** Never fails. A pull that is under way may have missed the change, so all who ask meanwhile share the next. */
export function refreshSnapshot(): Promise<void> {
  nextRefresh ??= inTurn((signal) => {
    nextRefresh = undefined;
    return refresh(signal);
  });
  return nextRefresh;
}

export function disconnect(): Promise<RemoteStatus> {
  stopRemoteHealthCheck();
  return inTurn(async () => {
    try {
      await restoreOwnLibrary("断开连接恢复本机数据");
      forgetConnection();
      state.lastError = null;
    } catch (error) {
      state.lastError = errorMessage(error);
      throw error;
    } finally {
      leave();
    }
    return status();
  });
}

export function restoreBackupManually(): Promise<RemoteStatus> {
  return inTurn(async () => {
    if (state.current) throw new AppError("E_STATE", "当前处于协作连接状态，请先断开连接再恢复本机备份");
    if (!hasSomethingToRestore()) throw new AppError("E_NOT_FOUND", "没有可恢复的本机数据备份");
    taskManager.assertIdle();
    await restoreOwnLibrary("手动恢复本机备份");
    state.lastError = null;
    forgetConnection();
    logInfo("MAIN", "[remote] 已通过手动入口恢复本机数据");
    return announceStatus();
  });
}

/** A task need not have ended for this: none that writes the library can run on a host's copy. */
export async function restoreOwnLibrary(reason: string): Promise<void> {
  if (!hasSomethingToRestore()) return;
  await taskManager.runAlone(() => restoreLocalData(reason));
  // Another computer may have begun to write the folder while it lay idle here.
  await openLibrary();
}

/** Also breaks off the pulls that are under way or waiting. */
export function stopRemoteHealthCheck(): void {
  stopHealthCheck();
  pulls.abort(new AppError("E_CANCELLED", "连接已取消"));
  pulls = new AbortController();
}

/** For the shutdown. An exchange of the library that has begun is finished, and the host stays saved. */
export async function closeRemoteConnection(): Promise<void> {
  stopRemoteHealthCheck();
  await lastTurn;
}

export function requireActive(): RemoteConnection {
  if (state.current) return state.current;
  throw new AppError("E_REMOTE_NOT_CONNECTED", "未连接到主机");
}

export function inTurn<Result>(work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
  const { signal } = pulls;
  const turn = lastTurn.then(() => work(signal));
  lastTurn = turn.catch(() => {});
  return turn;
}

async function reconnect(signal: AbortSignal): Promise<void> {
  if (!state.current) return;
  try {
    const host = { ...state.current, serverInfo: await handshake(state.current, signal) };
    await importSnapshot(await pullSnapshot(host, signal), signal, { rollBack: true });
    enter(host);
    logInfo("MAIN", `[remote] 自动重连成功: ${host.baseUrl}`);
    announceStatus();
    ipcEvents.emit("remote:snapshot-refreshed", undefined);
  } catch (error) {
    if (!state.snapshotActive) return fallBackToLocal(errorMessage(error));
    if (signal.aborted) return;
    if (state.disconnected) {
      state.lastError = errorMessage(error);
      announceStatus();
    }
    if (reconnectFailWarned) return;
    reconnectFailWarned = true;
    logWarn("MAIN", `[remote] 自动重连失败（等待下一轮心跳）: ${errorMessage(error)}`);
  }
}

/** The saved connection stays, so the next start tries the host again. */
function fallBackToLocal(cause: string): void {
  state.lastError = `主机失联，已恢复本机数据：${cause}`;
  logWarn("MAIN", `[remote] 自动重连失败且已回滚本机数据，降级本机模式: ${cause}`);
  leave();
}

async function refresh(signal: AbortSignal): Promise<void> {
  const host = state.current;
  if (!host || state.disconnected) return;
  try {
    // The host may have changed its model meanwhile, or its library's folder.
    const serverInfo = await handshake(host, signal);
    const isUpToDate = copiedGeneration !== null && copiedGeneration === (await hostGeneration(host, signal));
    if (!isUpToDate) await importSnapshot(await pullSnapshot(host, signal), signal, { rollBack: false });
    host.serverInfo = serverInfo;
    announceStatus();
    if (isUpToDate) return;
    ipcEvents.emit("remote:snapshot-refreshed", undefined);
    logInfo("MAIN", "[remote] 快照已刷新（主机库变更）");
  } catch (error) {
    if (!signal.aborted) logWarn("MAIN", `[remote] 快照刷新失败（保持本地快照）: ${errorMessage(error)}`);
  }
}

/** Whatever was written between the backup and the overwrite would be in neither, so nothing may be. */
function importSnapshot(
  data: HostLibrary,
  signal: AbortSignal,
  { rollBack, alongside }: { rollBack: boolean; alongside?: () => void },
): Promise<void> {
  return taskManager.runAlone(async () => {
    signal.throwIfAborted();
    await backupLocalData();
    try {
      await replaceLibrary(data, HOST_COPY, alongside);
      copiedGeneration = data.generation;
      logInfo("MAIN", "[remote] 快照导入完成");
    } catch (error) {
      const { message, stack } = describeError(error);
      logError("MAIN", `[remote] 快照导入失败: ${message}`, stack);
      if (rollBack) await restoreAfterFailedImport(error);
      throw error;
    }
    // Whoever has left the host meanwhile must not see its library come up.
    signal.throwIfAborted();
  });
}

function enter(host: RemoteConnection): void {
  Object.assign(state, { current: host, disconnected: false, lastError: null });
  reconnectFailWarned = false;
  startHealthCheck(reconnectNow);
}

/** Not before the restore has ended: a page that opens meanwhile would take the host's copy for the own library. */
export function leave(): void {
  stopHealthCheck();
  Object.assign(state, { current: null, disconnected: false });
  announceStatus();
  resumeRebuild();
}
