// This machine as a host: the service runs whenever the settings say so.

import { describeError, logError } from "@main/services/logger";
import { settingsService } from "@main/services/settings";
import { buildServerApp, LanServerHost } from "@server/index";
import type { LanServerStatus } from "@shared/api";
import { errorCode, errorMessage } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";
import { announce, withdrawAnnouncement } from "./announcement";
import { getToken, serverAppDeps } from "./deps";

const host = new LanServerHost();
/** Two quick changes of the settings must not leave two services listening. */
const inTurn = limitConcurrency(1);
let lastStartError: string | null = null;

/** A failed start is no failure of the caller: the status shows it, and the next call tries again. */
export function applyServerModeSettings(): Promise<void> {
  return inTurn(async () => {
    const { serverModeEnabled: enabled, serverModePort: port } = settingsService.getAll();
    if (host.port === (enabled ? port : null)) return;

    await stop();
    lastStartError = null;
    if (enabled) await start(port);
  });
}

/** The port on which this machine serves, or null. */
export function servedPort(): number | null {
  return host.port;
}

export function stopServer(): Promise<void> {
  return inTurn(stop);
}

export function getServerStatus(): LanServerStatus {
  const { serverModeEnabled: enabled } = settingsService.getAll();
  try {
    return { ...host.status(enabled, lastStartError), token: enabled ? getToken() : null };
  } catch (error) {
    // Without the system's secret store no token can be kept, and the user needs to read that.
    return { ...host.status(enabled, errorMessage(error)), token: null };
  }
}

async function start(port: number): Promise<void> {
  let app: Awaited<ReturnType<typeof buildServerApp>> | undefined;
  try {
    app = await buildServerApp(serverAppDeps());
    await host.start(app, { port });
    await announce(port);
  } catch (error) {
    const { message, stack } = describeError(error);
    // Windows refuses a port that it has reserved for itself.
    const isPortTaken = ["EADDRINUSE", "EACCES"].includes(errorCode(error));
    lastStartError = isPortTaken ? `端口已被占用，请换一个端口（当前为 ${port}）` : message;
    logError("MAIN", `[lan-server] 启动失败: ${message}`, stack);
    await app?.close().catch(() => {});
  }
}

async function stop(): Promise<void> {
  await withdrawAnnouncement();
  await host.stop();
}
