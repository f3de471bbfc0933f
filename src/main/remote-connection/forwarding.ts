import type { IncomingMessage } from "node:http";
import { connectionState as state } from "@main/services/connection-state";
import { logWarn } from "@main/services/logger";
import { LAN_REMOTE_FORWARD_CHANNELS, type RemoteConnectParams } from "@shared/api";
import { type AppErrorCode, errorMessage } from "@shared/errors";
import type { IpcResult } from "@shared/ipc";
import { requireActive } from "./connection";
import { countFailure } from "./health";
import { askHost, errorIn, isSuccess, jsonOf } from "./host-client";

const REMOTE_CHANNELS = new Set<string>(LAN_REMOTE_FORWARD_CHANNELS);

/** Has the host answer a page's request. The result is the host's envelope, or one in its form. */
export async function invokeRemote(channel: string, args: unknown[]): Promise<IpcResult<unknown>> {
  if (!REMOTE_CHANNELS.has(channel)) return failure("E_CHANNEL_NOT_ALLOWED", `通道未开放: ${channel}`);
  const host = requireActive();
  if (state.disconnected) return failure("E_REMOTE_DISCONNECTED", "与主机失去连接，正在自动重连…");

  try {
    return await postInvoke(host, channel, args);
  } catch (error) {
    if (state.current === host) countFailure();
    logWarn("MAIN", `[remote] ${channel} 未送达主机: ${errorMessage(error)}`);
    return failure("E_REMOTE_UNREACHABLE", "连不上主机，请检查网络后重试");
  }
}

/** Without a time limit: an export answers only when its last file is written. */
export async function postInvoke(host: RemoteConnectParams, channel: string, args: unknown[]) {
  const response = await askHost(host, `/api/invoke/${channel}`, { body: { args } });
  return envelopeOf(response, Object(await jsonOf(response)), "主机出错");
}

/** `what` begins the message for a refusal that gives no reason of its own. */
export function envelopeOf(
  response: IncomingMessage,
  body: Record<string, unknown>,
  what: string,
): IpcResult<unknown> {
  if (isSuccess(response) && body.ok === true) return { ok: true, data: body.data };
  const { statusCode } = response;
  const error = errorIn(body) ?? { code: `E_HTTP_${statusCode}`, message: `${what}（HTTP ${statusCode}）` };
  return { ok: false, error };
}

function failure(code: AppErrorCode, message: string): IpcResult<never> {
  return { ok: false, error: { code, message } };
}
