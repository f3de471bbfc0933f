import { mkdir, open, rename, rm } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { logInfo, logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import { verifyChecksum } from "./checksum";
import { UNFINISHED_SUFFIX } from "./folders";
import { assertWithinSizeLimit, modelError, resolveDownloadUrl } from "./rules";

/** The total is 0 when the server announces no length. */
export type DownloadProgress = (doneBytes: number, totalBytes: number) => void;

export interface DownloadModelFileOptions {
  /** Empty for the default tier's vision model. */
  url: string;
  destPath: string;
  maxBytes: number;
  sha256?: string;
  onProgress?: DownloadProgress;
  /** Tries the complete file while the old one is still in place. Its failure is the download's. */
  test?: (tempPath: string) => Promise<void>;
}

const PROGRESS_INTERVAL_MS = 150;
const MAX_REDIRECTS = 20;
const REDIRECT_STATUSES = [301, 302, 303, 307, 308];
/** On Windows a rename fails for a while when a virus scanner or a loaded model holds the file. */
const RENAME_WAITS_MS = [0, 200, 400, 800, 1600];

const destinationsInProgress = new Set<string>();

/** Whatever fails, the file that was at the destination stays as it was. */
export async function downloadModelFile(options: DownloadModelFileOptions): Promise<{ sizeBytes: number }> {
  const { destPath } = options;
  const url = resolveDownloadUrl(options.url);
  if (destinationsInProgress.has(destPath)) {
    throw modelError(`该模型文件正在下载中，请等待下载完成：${basename(destPath)}`);
  }

  destinationsInProgress.add(destPath);
  const tempPath = destPath + UNFINISHED_SUFFIX;
  try {
    await mkdir(dirname(destPath), { recursive: true });
    await rm(tempPath, { force: true });
    logInfo("MAIN", `[model-source] 开始下载模型: ${url} → ${destPath}`);
    const sizeBytes = await fetchOverHttps(url)
      .then((response) => saveBody(response, tempPath, options))
      .catch(explainNetworkFailure);
    await verifyChecksum(tempPath, options.sha256);
    await options.test?.(tempPath);
    await putInPlace(tempPath, destPath);
    logInfo("MAIN", `[model-source] 模型下载完成: ${destPath} (${sizeBytes} 字节)`);
    return { sizeBytes };
  } catch (error) {
    // A file that is held cannot be deleted either; the next download or start clears it.
    await rm(tempPath, { force: true }).catch(() => {});
    throw error;
  } finally {
    destinationsInProgress.delete(destPath);
  }
}

/** `fetch` reports every trouble of the network as a `TypeError` that says "fetch failed" or "terminated". */
function explainNetworkFailure(error: unknown): never {
  if (!(error instanceof TypeError)) throw error;
  logWarn("MAIN", `[model-source] 下载中断: ${errorMessage(error.cause ?? error)}`);
  throw modelError("连不上下载服务器或连接中断，请检查网络后重试");
}

/** `fetch` would follow a redirect to plain http, so each hop is checked like the first address. */
async function fetchOverHttps(url: string, redirectsLeft = MAX_REDIRECTS): Promise<Response> {
  const response = await fetch(url, { redirect: "manual" });
  const location = response.headers.get("location");
  if (!REDIRECT_STATUSES.includes(response.status) || !location || redirectsLeft === 0) return response;

  await response.body?.cancel();
  const next = URL.canParse(location, url) ? new URL(location, url).href : location;
  return fetchOverHttps(resolveDownloadUrl(next), redirectsLeft - 1);
}

async function saveBody(
  response: Response,
  path: string,
  { maxBytes, onProgress }: DownloadModelFileOptions,
): Promise<number> {
  if (!response.ok || !response.body) {
    await response.body?.cancel();
    throw modelError(`下载服务器返回错误 (HTTP ${response.status})，请稍后重试`);
  }
  const totalBytes = Number(response.headers.get("content-length")) || 0;
  let doneBytes = 0;
  let reportedAt = Number.NEGATIVE_INFINITY;

  const file = await open(path, "w");
  try {
    for await (const chunk of response.body) {
      doneBytes += chunk.length;
      assertWithinSizeLimit(doneBytes, maxBytes);
      await file.appendFile(chunk);
      if (performance.now() - reportedAt < PROGRESS_INTERVAL_MS) continue;
      reportedAt = performance.now();
      onProgress?.(doneBytes, totalBytes);
    }
    // A power cut after the rename must not leave an empty file where the working model was.
    await file.sync();
  } finally {
    await file.close();
  }
  onProgress?.(doneBytes, totalBytes);
  return doneBytes;
}

async function putInPlace(tempPath: string, destPath: string): Promise<void> {
  let lastFailure = "";
  for (const [index, waitMs] of RENAME_WAITS_MS.entries()) {
    if (waitMs > 0) await sleep(waitMs);
    try {
      return await rename(tempPath, destPath);
    } catch (error) {
      lastFailure = errorMessage(error);
      const code = (error as NodeJS.ErrnoException).code ?? "";
      const attempt = `${index + 1}/${RENAME_WAITS_MS.length}`;
      logWarn("MAIN", `[model-source] 模型落盘重试 ${attempt} 失败: ${code} ${lastFailure}`);
    }
  }
  throw modelError(`模型文件落盘失败（可能被杀毒软件或正在运行的模型占用）：${lastFailure}`);
}
