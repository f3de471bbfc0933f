// Files on their way from the host: to the pages, or into a folder of the user's choice.

import { createWriteStream } from "node:fs";
import type { IncomingMessage } from "node:http";
import { posix, win32 } from "node:path";
import { pipeline } from "node:stream/promises";
import { ReadableStream } from "node:stream/web";
import { OutputFolder } from "@main/modules/batch";
import {
  getRemoteLibraryRoot,
  type RemoteConnection,
  uploadedOriginals,
} from "@main/services/connection-state";
import { isPathInside } from "@main/services/lan-path-guard";
import { logWarn } from "@main/services/logger";
import { LAN_API_PREFIX } from "@shared/api";
import { SUPPORTED_FORMATS } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import { fileNameOf, sanitizeFilename } from "@shared/filename";
import type { IpcData } from "@shared/ipc";
import { requireActive } from "./connection";
import { askHost, bodyOf, FILE_LIMIT_BYTES, isSuccess, TRANSFER_IDLE_LIMIT_MS } from "./host-client";

/** What a host exports. Anything else, such as a program or a shortcut, has no business in the user's folder. */
const DELIVERED_EXTENSIONS = [...SUPPORTED_FORMATS, "csv"].map((format) => `.${format}`);
const PASSED_HEADERS = ["content-type", "content-length", "cache-control"] as const;

/** The names from the host's library root down to the path, by the rules of the host's system; else null. */
export function placeInHostLibrary(path: string): string[] | null {
  const root = getRemoteLibraryRoot();
  if (!root) return null;
  const rules = root.startsWith("/") ? posix : win32;
  if (!rules.isAbsolute(path) || !isPathInside(path, root, rules)) return null;
  return rules.relative(root, path).split(rules.sep);
}

/** Null when the host does not deliver the file. */
export async function forwardLibraryFile(absPath: string): Promise<Response | null> {
  const host = requireActive();
  try {
    const file = await askForFile(host, absPath);
    if (!isSuccess(file)) {
      file.destroy();
      return null;
    }

    const headers = new Headers();
    for (const name of PASSED_HEADERS) if (file.headers[name]) headers.set(name, file.headers[name]);
    return new Response(ReadableStream.from(bodyOf(file, FILE_LIMIT_BYTES)) as globalThis.ReadableStream, {
      headers,
    });
  } catch (error) {
    logWarn("MAIN", `[remote] 图库文件拉取失败 ${absPath}: ${errorMessage(error)}`);
    return null;
  }
}

export async function downloadFiles(
  paths: string[],
  destDir: string,
): Promise<IpcData<"remote:download-files">> {
  const host = requireActive();
  const folder = await OutputFolder.open(destDir, [...uploadedOriginals]);

  const failed: string[] = [];
  for (const path of paths) {
    try {
      await download(host, path, folder);
    } catch (error) {
      logWarn("MAIN", `[remote] 文件下载失败 ${path}: ${errorMessage(error)}`);
      failed.push(path);
    }
  }
  return { downloaded: paths.length - failed.length, failed };
}

async function download(host: RemoteConnection, path: string, folder: OutputFolder): Promise<void> {
  // The host chose this name, and runs on either kind of system.
  const { name, ext } = posix.parse(sanitizeFilename(fileNameOf(path)));
  if (!DELIVERED_EXTENSIONS.includes(ext.toLowerCase())) throw new Error("不是图片或 CSV，已拒绝保存");
  return folder.create(folder.claim(name, ext), async (tempPath) => {
    const file = await askForFile(host, path);
    if (!isSuccess(file)) throw new Error(`HTTP ${file.destroy().statusCode}`);
    await pipeline(bodyOf(file, FILE_LIMIT_BYTES), createWriteStream(tempPath));
  });
}

function askForFile(host: RemoteConnection, path: string): Promise<IncomingMessage> {
  return askHost(host, `${LAN_API_PREFIX}/files/raw`, {
    query: { path },
    idleLimitMs: TRANSFER_IDLE_LIMIT_MS,
  });
}
