// Fetching the host's library into memory. Nothing here changes this machine.

import { parseInPieces } from "@main/lib/json-stream";
import type { RemoteConnection } from "@main/services/connection-state";
import { dbService, type SnapshotTablePayload } from "@main/services/db";
import { logInfo, logWarn } from "@main/services/logger";
import type { ImageVector } from "@main/services/vector";
import { LAN_API_PREFIX, LAN_FEATURES, type VectorSnapshotPage } from "@shared/api";
import { AppError } from "@shared/errors";
import { isRecord } from "@shared/is-record";
import { invalidToken } from "./handshake";
import {
  askHost,
  bodyOf,
  type HostRequest,
  isSuccess,
  jsonOf,
  LIBRARY_LIMIT_BYTES,
  membersOf,
  TRANSFER_IDLE_LIMIT_MS,
} from "./host-client";
import { decodeVector, type LibraryData } from "./library-data";

/**
 * Counts all attempts, the first included. A third mismatch is still logged as a retry, but then
 * the pull ends with E_SNAPSHOT_UNSTABLE.
 */
const SNAPSHOT_MAX_ATTEMPTS = 3;
const VECTOR_PAGE_SIZE = 500;
/** The total grows while the host imports. This is far more than it archives during one pull. */
const MAX_VECTORS_ADDED_MEANWHILE = 5000;
/** One gigabyte in memory. */
const MAX_VECTORS = 500_000;

export interface HostLibrary extends LibraryData {
  /** Nothing that has changed before it is missing. Null from a host that does not tell it. */
  generation: number | null;
}

type Get = (part: string, query?: HostRequest["query"]) => ReturnType<typeof askHost>;

/**
 * The dimension is tested last, on the complete set, so a caller that writes only after this
 * resolves has not touched its own library when the models differ.
 */
export async function pullSnapshot(host: RemoteConnection, signal: AbortSignal): Promise<HostLibrary> {
  const get = snapshotOf(host, signal);
  logInfo("MAIN", "[remote] 拉取快照中…");
  // Undefined while serverInfo is null, which the default parameter of fetchStableSnapshot turns
  // into false.
  const tellsGeneration = host.serverInfo?.features.includes(LAN_FEATURES.snapshotGeneration);
  const data = await fetchStableSnapshot(get, tellsGeneration);
  const imageCount = data.tables.find(({ table }) => table === "images")?.rows?.length ?? 0;
  logInfo("MAIN", `[remote] 快照就绪：${imageCount} 张图片，${data.vectors.length} 个向量`);
  assertDimension(data.vectors);
  return data;
}

/** Null when the host does not tell it. */
export function hostGeneration(host: RemoteConnection, signal: AbortSignal): Promise<number | null> {
  return fetchGeneration(snapshotOf(host, signal));
}

/**
 * Binds host and signal once, so that every request of a pull stops on the same abort.
 */
function snapshotOf(host: RemoteConnection, signal: AbortSignal): Get {
  return (part, query) =>
    askHost(host, `${LAN_API_PREFIX}/snapshot/${part}`, {
      query,
      signal,
      idleLimitMs: TRANSFER_IDLE_LIMIT_MS,
    });
}

/** Rows and vectors come in many requests, and fit together only if the library stood still meanwhile. */
async function fetchStableSnapshot(get: Get, tellsGeneration = false): Promise<HostLibrary> {
  const generation = () => (tellsGeneration ? fetchGeneration(get) : null);
  for (let attempt = 1; attempt <= SNAPSHOT_MAX_ATTEMPTS; attempt++) {
    const before = await generation();
    // Both parts are awaited in turn between the two readings of the generation. Starting either
    // outside them would let a change slip by unnoticed.
    const data = { tables: await fetchDbSnapshot(get), vectors: await fetchAllVectors(get) };
    const after = await generation();
    // Readings of 7 and then 9 discard the data and start again; 9 and 9 return it as generation
    // 9. If either reading is null there is nothing to compare, and the first attempt is accepted.
    if (before === null || after === null || before === after) return { ...data, generation: before };
    logWarn("MAIN", `[remote] 主机库在拉取期间变更（代际 ${before} → ${after}），第 ${attempt} 次重试…`);
  }
  throw new AppError("E_SNAPSHOT_UNSTABLE", "主机的图库一直在变动，没能完整读取，请稍后重试");
}

async function fetchGeneration(get: Get): Promise<number | null> {
  try {
    const response = await get("version");
    const { generation } = await membersOf(response);
    return isSuccess(response) && typeof generation === "number" ? generation : null;
  } catch {
    // A failed request counts as "not told", so it costs the comparison and not the whole pull.
    return null;
  }
}

/** The database service tests the tables when it imports them. */
async function fetchDbSnapshot(get: Get): Promise<SnapshotTablePayload[]> {
  const response = await get("db");
  if (response.statusCode === 401) {
    // The body will not be read, so the response is destroyed to let go of its connection.
    response.destroy();
    throw invalidToken();
  }
  if (!isSuccess(response)) {
    throw new AppError("E_SNAPSHOT_DB", `没能读取主机的图库记录（HTTP ${response.destroy().statusCode}）`);
  }
  const snapshot = await parseInPieces(textOf(bodyOf(response, LIBRARY_LIMIT_BYTES)));
  if (!isRecord(snapshot) || !Object.values(snapshot).every(isRecord)) {
    throw new AppError("E_REMOTE_BAD_SERVER", "这个地址上不是 Gravomi 主机，请检查地址和端口");
  }
  // The keys are dropped because each payload names its own table.
  return Object.values(snapshot) as SnapshotTablePayload[];
}

async function* textOf(pieces: AsyncIterable<Buffer>): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  // A Chinese character takes three bytes in UTF-8 and may be split between two pieces; stream
  // mode keeps the first part until the rest arrives.
  for await (const piece of pieces) yield decoder.decode(piece, { stream: true });
}

async function fetchAllVectors(get: Get): Promise<ImageVector[]> {
  const vectors: ImageVector[] = [];
  let firstTotal: number | undefined;
  for (;;) {
    // The offset is what has arrived, not a page number, so a host that sends shorter pages than
    // asked for skips nothing.
    const response = await get("vectors", { offset: vectors.length, limit: VECTOR_PAGE_SIZE });
    if (!isSuccess(response)) {
      throw new AppError(
        "E_SNAPSHOT_VEC",
        `没能读取主机图库的识别结果（HTTP ${response.destroy().statusCode}）`,
      );
    }
    const { items, total, hasMore } = (await jsonOf(response)) as VectorSnapshotPage;
    // Ends the loop even if hasMore is true, since an empty page would leave the offset where it
    // is and the same request would repeat forever.
    if (items.length === 0) return vectors;

    firstTotal ??= total;
    // With a first total of 1200 and a later one of 9000, 6200 vectors are accepted. A total that
    // is no number gives NaN and so 0, and the first item is then refused.
    const announced = Math.min(total, firstTotal + MAX_VECTORS_ADDED_MEANWHILE) || 0;
    if (vectors.length + items.length > Math.min(announced, MAX_VECTORS)) {
      throw new AppError("E_SNAPSHOT_VEC", "没能读取主机图库的识别结果：主机发来的比它说的多");
    }
    for (const item of items) vectors.push(decodeVector(item));
    if (!hasMore) return vectors;
  }
}

function assertDimension(vectors: ImageVector[]): void {
  const dimension = dbService.vectorDimension();
  // A dimension of 0 or none skips the test. With 768 here, a host's vector of 2048 bytes decodes
  // to 512 numbers and is found.
  const other = dimension && vectors.find(({ vec }) => vec.length !== dimension);
  if (!other) return;
  logWarn("MAIN", `[remote] 主机的向量维度为 ${other.vec.length}，本机为 ${dimension}`);
  throw new AppError(
    "E_SNAPSHOT_VEC",
    "主机的识别组件与本机的图库不兼容，已取消连接，本机数据未改动；请在两台电脑上使用相同的识别组件",
  );
}
