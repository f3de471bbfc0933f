import { ipcHandle } from "@main/ipc";
import { exportLogs, logError } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import { shell } from "@shell/index";

export function registerLoggerIpc(): void {
  shell.bridge.onMessage("log:client-error", logClientError);
  ipcHandle("log:export", async ({ targetPath }) => ({ path: await exportLogs(targetPath) }));
}

/** No envelope stands around this channel, so no payload may make it throw. */
function logClientError(payload: unknown): void {
  const { stack }: { stack?: unknown } = Object(payload);
  logError("RENDERER", errorMessage(payload), typeof stack === "string" ? stack : undefined);
}
