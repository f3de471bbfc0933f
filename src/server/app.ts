import { createHash, timingSafeEqual } from "node:crypto";
import { isIP } from "node:net";
import { LAN_API_PREFIX, LAN_API_VERSION, LAN_FEATURES_V2, type LanHandshakeInfo } from "@shared/api";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import type { ServerAppDeps } from "./deps";
import { addFileRoutes } from "./file-routes";
import { addInvokeRoute } from "./invoke-route";
import { queryValue, refuse } from "./requests";
import { addSnapshotRoutes } from "./snapshot-routes";

/** Room for the ids of a whole library, or for an import's metadata. */
const JSON_LIMIT_BYTES = 32 * 1024 * 1024;
/** For a request's last byte: a picture of 60 MB on a slow wireless line takes five minutes. */
const REQUEST_LIMIT_MS = 600_000;
/** Each costs a file handle, of which an import needs its own. */
const MAX_CONNECTIONS = 300;

/** The service with all its routes, not yet listening. Only a host ever loads the framework. */
export async function buildServerApp(deps: ServerAppDeps): Promise<FastifyInstance> {
  const { fastify } = await import("fastify");
  // A partner in mid-download must not keep the host from quitting.
  const app = fastify({
    forceCloseConnections: true,
    bodyLimit: JSON_LIMIT_BYTES,
    requestTimeout: REQUEST_LIMIT_MS,
  });
  app.server.maxConnections = MAX_CONNECTIONS;
  // Without parsers out here, nobody can make the host read a body by posting it to an unknown route.
  const parseJson = app.getDefaultJsonParser("error", "error");
  app.removeAllContentTypeParsers();

  app.get("/api/ping", () => ({ ok: true }));
  app.get(`${LAN_API_PREFIX}/handshake`, (request, reply) => shakeHands(deps, request, reply));

  await app.register(async (guarded) => {
    guarded.addHook("onRequest", async (request, reply) => checkToken(deps.getToken(), request, reply));
    guarded.addContentTypeParser("application/json", { parseAs: "string" }, (request, body: string, done) =>
      parseJson(request, body || "{}", done),
    );

    guarded.get(`${LAN_API_PREFIX}/health`, () => ({
      ok: true,
      apiVersion: LAN_API_VERSION,
      appVersion: deps.appVersion,
      timestamp: Date.now(),
    }));
    addInvokeRoute(guarded, deps);
    addFileRoutes(guarded, deps);
    addSnapshotRoutes(guarded, deps);
  });
  return app;
}

async function shakeHands(deps: ServerAppDeps, request: FastifyRequest, reply: FastifyReply) {
  if (!isLocalName(request.hostname)) {
    return refuse(reply, 403, "E_REMOTE_BAD_URL", "请用主机的 IP 地址连接");
  }
  const version = Number(queryValue(request, "version"));
  if (Number.isFinite(version) && version > 0 && version !== LAN_API_VERSION) {
    const older = version < LAN_API_VERSION ? "这台电脑" : "主机";
    const message = `这台电脑与主机的 Gravomi 版本不兼容，请升级${older}上的 Gravomi`;
    return refuse(reply, 409, "E_VERSION_MISMATCH", message);
  }
  return {
    apiVersion: LAN_API_VERSION,
    appVersion: deps.appVersion,
    serverName: deps.serverName ?? "Gravomi",
    features: [...LAN_FEATURES_V2],
    libraryRoot: deps.getLibraryRoot() ?? "",
    vectorSpace: await deps.getVectorSpace?.(),
  } satisfies LanHandshakeInfo;
}

/**
 * Any web page can lead a domain of its own to this machine, and then reads the answers as that domain's. No
 * domain of the internet is an address, ends in ".local" or is a single word.
 */
function isLocalName(hostname: string): boolean {
  const name = hostname.replace(/^\[|\]$/g, "");
  return isIP(name) !== 0 || /^[^.]+(\.local)?$/i.test(name);
}

function checkToken(token: string | null, request: FastifyRequest, reply: FastifyReply) {
  if (!token) return refuse(reply, 503, "E_SERVER_NOT_READY", "主机未就绪（未生成连接令牌）");
  if (!equalsInConstantTime(request.headers.authorization ?? "", `Bearer ${token}`)) {
    return refuse(reply, 401, "E_UNAUTHORIZED", "令牌无效或缺失");
  }
}

/** Digests are compared because they are equally long, whatever was sent. */
function equalsInConstantTime(a: string, b: string): boolean {
  const digestOf = (text: string) => createHash("sha256").update(text).digest();
  return timingSafeEqual(digestOf(a), digestOf(b));
}
