import { inMiB } from "@shared/bytes";
import { CLIP_MODEL_DOWNLOAD_URL, CLIP_MODEL_MAX_BYTES, ERROR_CODES } from "@shared/constants";
import { AppError } from "@shared/errors";

export function modelError(message: string): AppError {
  return new AppError(ERROR_CODES.model, message);
}

/** Pages may pass addresses, and the main process reads no local file or plain-text address for them. */
export function resolveDownloadUrl(input?: string): string {
  const address = input?.trim() || CLIP_MODEL_DOWNLOAD_URL;
  if (!URL.canParse(address)) throw modelError(`无法解析下载地址：${address}`);
  const { protocol, href } = new URL(address);
  if (protocol !== "https:") throw modelError(`下载地址必须使用 https，当前协议为 ${protocol}`);
  return href;
}

export function assertWithinSizeLimit(sizeBytes: number, maxBytes: number = CLIP_MODEL_MAX_BYTES): void {
  if (sizeBytes > maxBytes) throw modelError(`模型体积超出上限 ${inMiB(maxBytes, 0)} MB，已中止下载`);
}
