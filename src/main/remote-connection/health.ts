import { type RemoteConnection, connectionState as state } from "@main/services/connection-state";
import { LAN_API_PREFIX } from "@shared/api";
import { handshake } from "./handshake";
import { askHost, isSuccess, PROBE_LIMIT_MS } from "./host-client";
import { announceStatus } from "./status-events";

const HEALTH_CHECK_INTERVAL_MS = 15_000;
const HEALTH_CHECK_MAX_FAILURES = 3;
/** After so long the host has forgotten its tasks, and nobody here would hear what they have changed. */
const LONG_SLEEP_MS = 10 * 60_000;

let healthFailures = 0;
/** When the host last answered and nothing asked for a new copy. */
let lastInStepAt = 0;
let timer: NodeJS.Timeout | undefined;

/** `reconnect` is called whenever a lost host answers, or one that has moved its library, and after a night. */
export function startHealthCheck(reconnect: () => unknown): void {
  stopHealthCheck();
  healthFailures = 0;
  lastInStepAt = Date.now();
  timer = setInterval(() => checkHealth(reconnect), HEALTH_CHECK_INTERVAL_MS).unref();
}

export function stopHealthCheck(): void {
  clearInterval(timer);
}

/** A health check or a forwarded request got no answer. */
export function countFailure(): void {
  if (state.disconnected || ++healthFailures < HEALTH_CHECK_MAX_FAILURES) return;
  state.disconnected = true;
  state.lastError = "与主机失去连接（自动重连中…）";
  announceStatus();
}

async function checkHealth(reconnect: () => unknown): Promise<void> {
  const host = state.current;
  if (!host) return;
  const hasSlept = Date.now() - lastInStepAt > LONG_SLEEP_MS;
  const isHealthy = await askHost(host, `${LAN_API_PREFIX}/health`, { idleLimitMs: PROBE_LIMIT_MS }).then(
    (response) => isSuccess(response.destroy()),
    () => false,
  );
  if (state.current !== host) return;
  if (!isHealthy) return countFailure();

  healthFailures = 0;
  if (state.disconnected || hasSlept || (await hasMovedLibrary(host))) reconnect();
  else lastInStepAt = Date.now();
}

/** The files that this machine asks for would go on to name the former folder. */
async function hasMovedLibrary(host: RemoteConnection): Promise<boolean> {
  const serverInfo = await handshake(host).catch(() => null);
  return serverInfo !== null && serverInfo.libraryRoot !== host.serverInfo?.libraryRoot;
}
