// Requests to the host. They do without `fetch`, which gives up on an answer after five minutes, follows
// redirects and refuses some of the ports that a host may have chosen.

import type { IncomingMessage } from "node:http";
import { json } from "node:stream/consumers";
import type { RemoteConnectParams } from "@shared/api";
import { AppError } from "@shared/errors";
import type { IpcError } from "@shared/ipc";
import { isRecord } from "@shared/is-record";

/** For the handshake and the health check, which a host that is there answers at once. */
export const PROBE_LIMIT_MS = 10_000;
/** For pulls and files: they may take long, as long as something keeps arriving. */
export const TRANSFER_IDLE_LIMIT_MS = 60_000;

/** For all answers but the library itself, whose rows come in pieces. */
const JSON_LIMIT_BYTES = 128 * 1024 * 1024;
export const LIBRARY_LIMIT_BYTES = 512 * 1024 * 1024;
export const FILE_LIMIT_BYTES = 2 * 1024 * 1024 * 1024;
/** On average, once an answer has taken longer than a minute. */
const LEAST_BYTES_PER_SECOND = 10_000;

export interface HostRequest {
  /** Values that are undefined are left out. */
  query?: Record<string, string | number | undefined>;
  /** Makes the request a POST. Anything but bytes is sent as JSON. */
  body?: Buffer | object;
  /** How long the line may stay silent. Without it the host may take as long as its work does. */
  idleLimitMs?: number;
  signal?: AbortSignal;
}

/** Fails only when there is no answer. The body must be read with `bodyOf`, or ended with `destroy`. */
export async function askHost(
  { baseUrl, token }: RemoteConnectParams,
  route: string,
  { query = {}, body, idleLimitMs, signal }: HostRequest = {},
): Promise<IncomingMessage> {
  const url = new URL(baseUrl + route);
  for (const [name, value] of Object.entries(query)) {
    if (value !== undefined) url.searchParams.set(name, String(value));
  }
  const isBytes = Buffer.isBuffer(body);
  const headers = {
    authorization: `Bearer ${token}`,
    ...(body && { "content-type": isBytes ? "application/octet-stream" : "application/json" }),
  };

  const client = url.protocol === "https:" ? await import("node:https") : await import("node:http");
  return new Promise((resolve, reject) => {
    const options = { method: body ? "POST" : "GET", headers, signal, timeout: idleLimitMs };
    const request = client.request(url, options, resolve).on("error", reject);
    if (idleLimitMs) request.on("timeout", () => request.destroy(new Error("主机长时间无响应")));
    request.end(body && !isBytes ? JSON.stringify(body) : body);
  });
}

export function isSuccess({ statusCode = 0 }: IncomingMessage): boolean {
  return statusCode >= 200 && statusCode < 300;
}

/** At another place a host's address may be a stranger's, whose answer never ends. */
export async function* bodyOf(response: IncomingMessage, limitBytes: number): AsyncGenerator<Buffer> {
  const startedAt = performance.now();
  let length = 0;
  for await (const piece of response) {
    length += piece.length;
    const seconds = (performance.now() - startedAt) / 1000;
    const isTooSlow = seconds > 60 && length / seconds < LEAST_BYTES_PER_SECOND;
    if (length > limitBytes || isTooSlow) {
      throw new AppError("E_REMOTE_BAD_SERVER", "主机的答复过大或过慢，已停止接收");
    }
    yield piece;
  }
}

export function jsonOf(response: IncomingMessage): Promise<unknown> {
  return json(bodyOf(response, JSON_LIMIT_BYTES));
}

/** The members of a JSON answer; none for any other answer. */
export async function membersOf(response: IncomingMessage): Promise<Record<string, unknown>> {
  const body = await jsonOf(response).catch(() => null);
  return isRecord(body) ? body : {};
}

/** The error that the host's answer carries, if it is one of ours. */
export function errorIn({ error }: Record<string, unknown>): IpcError | undefined {
  if (!isRecord(error) || typeof error.code !== "string" || typeof error.message !== "string") return;
  return { code: error.code, message: error.message };
}
