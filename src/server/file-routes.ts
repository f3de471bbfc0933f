/*
 * Serves library files to partners and takes their uploads into a staging folder. An upload's
 * bytes are gathered by the body parser before its route handler runs, and a limiter shared by the
 * requests holds back further bodies while four are being read. Which path may be read or written
 * is left to the dependencies; the handlers check that parameters are there and turn staging
 * failures into refusals.
 */
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { extname } from "node:path";
import { LAN_API_PREFIX, type LanErrorEnvelope } from "@shared/api";
import { CLIP_TEMPLATE_EXTENSIONS } from "@shared/constants";
import { type AppErrorCode, errorCode, errorMessage } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import type { ServerAppDeps } from "./deps";
import { queryValue, refuse } from "./requests";

/** Room for one image of the largest size that is archived. */
const UPLOAD_LIMIT_BYTES = 60 * 1024 * 1024;
/** Each is held in memory. The others wait on the line. */
const UPLOADS_AT_ONCE = 4;

const MIME_BY_EXT: Record<string, string> = {
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".png": "image/png",
  ".webp": "image/webp",
  ".gif": "image/gif",
  ".bmp": "image/bmp",
  ".avif": "image/avif",
};

export function addFileRoutes(app: FastifyInstance, deps: ServerAppDeps): void {
  // Made once here and not per request, since separate limiters would not count one another's
  // uploads.
  const inTurn = limitConcurrency(UPLOADS_AT_ONCE);
  // The token check runs earlier, on the request's arrival, so a refused partner takes no turn.
  app.addContentTypeParser(
    "application/octet-stream",
    (_request: FastifyRequest, body: AsyncIterable<Buffer>) => inTurn(() => readUpload(body)),
  );
  app.get(`${LAN_API_PREFIX}/files/raw`, (request, reply) => sendFile(deps, request, reply));
  app.post(`${LAN_API_PREFIX}/upload/staging`, (request, reply) => receiveUpload(deps, request, reply));
  app.get(`${LAN_API_PREFIX}/upload/staging`, (request, reply) => listUploads(deps, request, reply));
}

async function sendFile(deps: ServerAppDeps, request: FastifyRequest, reply: FastifyReply) {
  const path = queryValue(request, "path");
  if (!path) return refuse(reply, 400, "E_FS_BAD_PATH", "缺少 path 参数");
  const file = await deps.resolveLibraryFile(path);
  if (!file) return refuse(reply, 404, "E_FS_NOT_FOUND", "文件不存在或不在图库内");

  const { size, mtimeMs } = await stat(file);
  // The tag changes with the file's size or modification time, so a cached copy can be told from a
  // newer file.
  return reply
    .headers({
      "content-type": MIME_BY_EXT[extname(file).toLowerCase()] ?? "application/octet-stream",
      "content-length": size,
      "cache-control": "private, max-age=3600",
      etag: `W/"${size}-${mtimeMs.toString(36)}"`,
    })
    .send(createReadStream(file));
}

async function receiveUpload(deps: ServerAppDeps, request: FastifyRequest, reply: FastifyReply) {
  const stageDir = queryValue(request, "stageDir");
  const filename = queryValue(request, "filename");
  if (!stageDir || !filename) return refuse(reply, 400, "E_UPLOAD_BAD_PARAMS", "缺少 stageDir 或 filename");
  const { body } = request;
  // A body sent as JSON arrives parsed, not as a buffer, and is refused here like an empty one.
  if (!Buffer.isBuffer(body) || body.length === 0) return refuse(reply, 400, "E_UPLOAD_EMPTY", "请求体为空");

  const allowed = queryValue(request, "kind") === "clip-template" ? CLIP_TEMPLATE_EXTENSIONS : undefined;
  try {
    return { ok: true, data: await deps.writeStageFile(stageDir, filename, body, allowed) };
  } catch (error) {
    deps.onUploadError?.("upload", error);
    return refuseStaging(reply, error, "E_UPLOAD_FAILED");
  }
}

async function readUpload(body: AsyncIterable<Buffer>): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let length = 0;
  for await (const piece of body) {
    // Counted as the pieces arrive, so that an oversized body is given up before it is held whole.
    // Exactly 60 MiB still passes; the framework answers with the error's statusCode, 413.
    length += piece.length;
    if (length > UPLOAD_LIMIT_BYTES) throw Object.assign(new Error("图片过大"), { statusCode: 413 });
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

async function listUploads(deps: ServerAppDeps, request: FastifyRequest, reply: FastifyReply) {
  const stageDir = queryValue(request, "stageDir");
  if (!stageDir) return refuse(reply, 400, "E_UPLOAD_BAD_PARAMS", "缺少 stageDir");
  try {
    return { ok: true, data: { files: await deps.listStageFiles(stageDir) } };
  } catch (error) {
    deps.onUploadError?.("upload-status", error);
    return refuseStaging(reply, error, "E_UPLOAD_STATUS_FAILED");
  }
}

/**
 * A full disk's ENOSPC keeps its code and gets 422; an error without a known code gets the
 * fallback, and only a bad staging folder gets 403.
 */
function refuseStaging(reply: FastifyReply, error: unknown, fallback: AppErrorCode) {
  const code = errorCode(error) === "E_UNKNOWN" ? fallback : errorCode(error);
  return reply
    .code(code === "E_INVALID_STAGE_DIR" ? 403 : 422)
    .send({ error: { code, message: errorMessage(error) } } satisfies LanErrorEnvelope);
}
