import { once } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import { connectionState as state } from "@main/services/connection-state";
import { logError, logInfo, logWarn } from "@main/services/logger";
import { taskManager } from "@main/services/task";
import {
  LAN_API_VERSION,
  LAN_FEATURES_V2,
  type LanHandshakeInfo,
  type RemoteConnectParams,
} from "@shared/api";
import { errorCode, errorMessage } from "@shared/errors";
import { hasSomethingToRestore, isRestorePending, removeUnfinishedBackup } from "./backup";
import { inTurn, join, leave, restoreOwnLibrary, stopRemoteHealthCheck } from "./connection";
import { forgetConnection, savedConnection } from "./saved-connection";
import { announceStatus, holdStartFailure } from "./status-events";

const UNREACHED_HOST: LanHandshakeInfo = {
  apiVersion: LAN_API_VERSION,
  appVersion: "",
  serverName: "",
  features: [...LAN_FEATURES_V2],
  libraryRoot: "",
};

/** For each occasion of a restore at start-up: its reason, and what the log says of either outcome. */
const RESTORES = {
  pending: {
    reason: "启动时处理待恢复标记",
    done: "检测到待恢复标记，已恢复本机数据",
    failed: "待恢复标记处理失败（备份保留，下次启动继续）",
  },
  orphan: {
    reason: "启动时恢复孤儿备份",
    done: "发现孤儿备份，已恢复本机数据",
    failed: "孤儿备份恢复失败（备份保留）",
  },
  hostAway: {
    reason: "启动时主机不可达自动恢复",
    done: "主机不可达，已恢复本机数据",
    failed: "本机数据恢复失败",
  },
} as const;

/** A host on a good network has answered by then, and the window opens on its library. */
const PATIENCE_MS = 2000;

let resuming: Promise<void> | undefined;
let isWindowDue = false;

/** Takes up what the last run left: an unfinished restore, a connection, or a backup without one. */
export async function initRemoteConnection(): Promise<void> {
  isWindowDue = false;
  await removeUnfinishedBackup();
  const saved = savedConnection();
  if (isRestorePending()) {
    if (await tryRestore("pending")) forgetConnection();
  } else if (saved) {
    resuming = resumeConnection(saved);
    await Promise.race([resuming, sleep(PATIENCE_MS, undefined, { ref: false })]);
    isWindowDue = true;
  } else {
    await tryRestore("orphan");
  }
}

/** For the shutdown: a restore that has begun is finished, and a host that is being asked stays saved. */
export async function closeRemoteConnection(): Promise<void> {
  stopRemoteHealthCheck();
  await resuming;
}

/** Until the host has answered, it counts as lost, and the pages show the copy of the last run. */
function resumeConnection(saved: RemoteConnectParams): Promise<void> {
  Object.assign(state, { current: { ...saved, serverInfo: UNREACHED_HOST }, disconnected: true });
  return inTurn(async (signal) => {
    try {
      await joinWhenIdle(saved, signal);
    } catch (error) {
      // The user has left the host, or the program.
      if (signal.aborted) return;
      leave();
      state.lastError = errorMessage(error);
      logWarn("MAIN", `[remote] 恢复连接失败（本机模式）: ${errorMessage(error)}`);
      tellFailure(errorMessage(error));
      if (await tryRestore("hostAway")) forgetConnection();
      announceStatus();
    }
  });
}

/** Earlier start-up steps may have begun tasks, which are no reason to give up the host. */
async function joinWhenIdle(saved: RemoteConnectParams, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted();
  await Promise.race([taskManager.waitForLane(), once(signal, "abort")]);
  try {
    await join(saved, signal);
  } catch (error) {
    if (errorCode(error) !== "E_TASK_RUNNING") throw error;
    await joinWhenIdle(saved, signal);
  }
}

/** An open page reloads when the connection ends, and then shows the last error. */
function tellFailure(error: string): void {
  if (isWindowDue) state.lastError = `上次连接的主机不可达，已切回本机模式：${error}`;
  else holdStartFailure(error);
}

/** Whether the tables hold this machine's own library now. */
async function tryRestore(occasion: keyof typeof RESTORES): Promise<boolean> {
  if (!hasSomethingToRestore()) return true;
  const { reason, done, failed } = RESTORES[occasion];
  try {
    await restoreOwnLibrary(reason);
    logInfo("MAIN", `[remote] ${done}`);
    return true;
  } catch (error) {
    state.lastError = errorMessage(error);
    logError("MAIN", `[remote] ${failed}: ${errorMessage(error)}`);
    // The window opens on an empty gallery, and the user must learn that the library is not lost.
    tellFailure(errorMessage(error));
    return false;
  } finally {
    announceStatus();
  }
}
