import { connectionState as state } from "@main/services/connection-state";
import { logError, logInfo, logWarn } from "@main/services/logger";
import type { RemoteConnectParams } from "@shared/api";
import { errorMessage } from "@shared/errors";
import { hasSomethingToRestore, isRestorePending, removeUnfinishedBackup } from "./backup";
import { inTurn, join, leave, restoreOwnLibrary } from "./connection";
import { forgetConnection, savedConnection } from "./saved-connection";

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

/** Takes up what the last run left: an unfinished restore, a connection, or a backup without one. */
export async function initRemoteConnection(): Promise<void> {
  await removeUnfinishedBackup();
  const saved = savedConnection();
  if (isRestorePending()) {
    if (await tryRestore("pending")) forgetConnection();
  } else if (saved) {
    resumeConnection(saved);
  } else {
    await tryRestore("orphan");
  }
}

/** Until the host has answered, it counts as lost, and the window waits for it. */
function resumeConnection(saved: RemoteConnectParams): void {
  Object.assign(state, { current: { ...saved, serverInfo: null }, disconnected: true });
  void inTurn(async (signal) => {
    try {
      await join(saved, signal);
    } catch (error) {
      // The user has left the host, or the program.
      if (signal.aborted) return;
      state.lastError = `上次连接的主机不可达，已切回本机模式：${errorMessage(error)}`;
      logWarn("MAIN", `[remote] 恢复连接失败（本机模式）: ${errorMessage(error)}`);
      if (await tryRestore("hostAway")) forgetConnection();
      leave();
    }
  });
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
    // The window opens on an empty gallery, and the user must learn that the library is not lost.
    state.lastError = errorMessage(error);
    logError("MAIN", `[remote] ${failed}: ${errorMessage(error)}`);
    return false;
  }
}
