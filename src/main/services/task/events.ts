import { ipcEvents } from "@main/ipc";
import { logInfo, logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import { taskManager } from "./manager";

const LOG_EVERY_ITEMS = 20;

/** Sends the lane's events on to the pages. */
export function wireTaskEvents(): void {
  taskManager.on("task:started", (event) => {
    logInfo("MAIN", `[task] started ${event.taskId} (${event.type})`);
    ipcEvents.emit("task:started", event);
  });

  taskManager.on("task:progress", (progress) => {
    const { taskId, done, total, message = "" } = progress;
    if (done === total || done % LOG_EVERY_ITEMS === 0) {
      logInfo("MAIN", `[task] ${taskId} 进度 ${done}/${total} ${message}`);
    }
    ipcEvents.emit("task:progress", progress);
  });

  taskManager.on("task:finished", (event) => {
    try {
      const size = event.result == null ? 0 : JSON.stringify(event.result).length;
      logInfo("MAIN", `[task] finished ${event.taskId} 结果 ${size}B`);
      ipcEvents.emit("task:finished", event);
    } catch (error) {
      logWarn("MAIN", `[task] finished 事件发送失败 ${event.taskId}: ${errorMessage(error)}`);
    }
  });

  taskManager.on("task:failed", (event) => {
    logInfo("MAIN", `[task] failed ${event.taskId}: ${event.error}`);
    ipcEvents.emit("task:failed", event);
  });

  taskManager.on("task:cancelled", (event) => {
    logInfo("MAIN", `[task] cancelled ${event.taskId}`);
    ipcEvents.emit("task:cancelled", event);
  });
}
