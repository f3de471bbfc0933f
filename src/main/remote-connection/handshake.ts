/*
 * Checks what the user typed and asks the host who it is, before anything is copied. Joining
 * normalizes the address, refuses this machine's own, then shakes hands and tests the features;
 * reconnects, refreshes and the health check repeat the handshake alone. Refusals are thrown as
 * AppError, each with its own code. The host's answer is untrusted JSON, so each field is checked
 * by type.
 */
import { lookup } from "node:dns/promises";
import { servedPort } from "@main/server-host";
import { isOwnAddress } from "@server/index";
import {
  LAN_API_PREFIX,
  LAN_API_VERSION,
  LAN_FEATURES,
  type LanHandshakeInfo,
  type RemoteConnectParams,
} from "@shared/api";
import { AppError } from "@shared/errors";
import { isRecord } from "@shared/is-record";
import { askHost, errorIn, isSuccess, membersOf, PROBE_LIMIT_MS } from "./host-client";

/** What the user has typed, as it is used and saved. */
export function normalizeAddress(params: RemoteConnectParams): RemoteConnectParams {
  const baseUrl = params.baseUrl.trim().replace(/\/+$/, "");
  if (!/^https?:\/\//.test(baseUrl)) {
    throw new AppError("E_REMOTE_BAD_URL", "主机地址需以 http:// 或 https:// 开头");
  }
  const token = params.token.trim();
  if (!token) throw new AppError("E_REMOTE_BAD_TOKEN", "请输入连接令牌");
  // No header can carry such a token, and the failure would be blamed on the network.
  if (/[^ -~]/.test(token)) throw invalidToken();
  return { baseUrl, token };
}

/** A host that joined itself would hold a copy of its own library, and lock it. */
export async function assertOtherMachine({ baseUrl }: RemoteConnectParams): Promise<void> {
  // An address that does not parse passes here; askHost then fails on it, and the handshake
  // reports the host as unreachable.
  const url = URL.parse(baseUrl);
  if (!url || Number(url.port || 80) !== servedPort()) return;
  // URL keeps the brackets of an IPv6 host, which lookup does not accept. A name that fails to
  // resolve yields no addresses and is left to the handshake.
  const addresses = await lookup(url.hostname.replace(/^\[|\]$/g, ""), { all: true }).catch(() => []);
  if (addresses.some(({ address }) => isOwnAddress(address))) {
    throw new AppError("E_REMOTE_BAD_URL", "这是本机的地址，请填写另一台电脑（主机）的地址");
  }
}

/** The host does not look at the token here: a wrong one is first refused by the pull. */
export async function handshake(host: RemoteConnectParams, signal?: AbortSignal): Promise<LanHandshakeInfo> {
  const request = { query: { version: LAN_API_VERSION }, idleLimitMs: PROBE_LIMIT_MS, signal };
  // An abort before the answer arrives ends up here too, with the same code.
  const response = await askHost(host, `${LAN_API_PREFIX}/handshake`, request).catch(() => {
    throw new AppError("E_REMOTE_UNREACHABLE", "无法连接主机（检查地址与网络）");
  });

  const body = await membersOf(response);
  if (response.statusCode === 409) {
    throw new AppError(
      "E_VERSION_MISMATCH",
      errorIn(body)?.message ?? "这台电脑与主机的 Gravomi 版本不兼容，请升级这台电脑上的 Gravomi",
    );
  }
  if (response.statusCode === 401) throw invalidToken();
  if (response.statusCode === 403) {
    throw new AppError("E_REMOTE_BAD_URL", errorIn(body)?.message ?? "请用主机的 IP 地址连接");
  }
  // Comes after the specific refusals, which would otherwise all be reported as a wrong address.
  if (!isSuccess(response) || typeof body.apiVersion !== "number") {
    throw new AppError("E_REMOTE_BAD_SERVER", "这个地址上不是 Gravomi 主机，请检查地址和端口");
  }
  return {
    apiVersion: body.apiVersion,
    appVersion: textOf(body.appVersion),
    serverName: textOf(body.serverName),
    features: Array.isArray(body.features) ? body.features.map(textOf) : [],
    libraryRoot: textOf(body.libraryRoot),
    vectorSpace: vectorSpaceOf(body.vectorSpace),
  };
}

/**
 * A host that lacks both features is refused for the gallery, which is tested first.
 */
export function assertFeatures({ features }: LanHandshakeInfo): void {
  if (!features.includes(LAN_FEATURES.galleryRead)) {
    throw new AppError("E_REMOTE_UNSUPPORTED", "主机的 Gravomi 版本太旧，请升级后重新连接");
  }
  if (!features.includes(LAN_FEATURES.snapshot)) {
    throw new AppError("E_SNAPSHOT_UNSUPPORTED", "主机的 Gravomi 版本太旧，请升级后重新连接");
  }
}

export function invalidToken(): AppError {
  return new AppError("E_UNAUTHORIZED", "连接令牌无效");
}

function vectorSpaceOf(value: unknown): LanHandshakeInfo["vectorSpace"] {
  if (!isRecord(value)) return undefined;
  return { specVersion: textOf(value.specVersion), modelIdentity: textOf(value.modelIdentity) };
}

/**
 * A missing libraryRoot gives the same text each time, so hasMovedLibrary sees no move between two
 * such answers.
 */
function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}
