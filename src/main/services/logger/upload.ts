import { AppError } from "@shared/errors";
import { type ClientInfo, getClientInfo } from "./export";
import { logFile } from "./log-file";

/** The hook for sending the log to a support service. The application itself registers none. */
export interface LogUploader {
  readonly providerId: string;
  /** Completes with the remote address or identifier of the upload. */
  upload(content: string, clientInfo: ClientInfo): Promise<string>;
}

const uploaders = new Map<string, LogUploader>();

export function registerLogUploader(uploader: LogUploader): void {
  uploaders.set(uploader.providerId, uploader);
}

export function listUploadProviders(): string[] {
  return [...uploaders.keys()];
}

export async function uploadToCloud(providerId: string): Promise<string> {
  const uploader = uploaders.get(providerId);
  if (!uploader) throw new AppError("E_NO_UPLOADER", `未注册的日志上云 Provider: ${providerId}`);
  const log = logFile().read();
  if (log === null) throw new AppError("E_NO_LOGS", "无日志可上传");

  const receipt = await uploader.upload(log.toString(), getClientInfo());
  logFile().keepOnly(0);
  return receipt;
}
