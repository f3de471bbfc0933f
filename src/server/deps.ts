import type { LanHandshakeInfo } from "@shared/api";
import type { IpcChannel } from "@shared/ipc";
import type { StagedFile } from "@shared/types";

/** Gets the request's first argument, which is whatever the partner chose to send. */
export type InvokeHandler = (argument: unknown) => unknown;
export type InvokeHandlers = Partial<Record<IpcChannel, InvokeHandler>>;

/** All that the HTTP service knows of the application. It decides nothing about paths itself. */
export interface ServerAppDeps {
  appVersion: string;
  serverName?: string;
  /** Asked on every request. Without a token nothing but the ping and the handshake is answered. */
  getToken(): string | null;
  getLibraryRoot(): string | null;
  getVectorSpace?(): Promise<LanHandshakeInfo["vectorSpace"]>;
  /** The file to send for a requested path; null when it is refused or missing. */
  resolveLibraryFile(absPath: string): string | null | Promise<string | null>;
  invokeHandlers: InvokeHandlers;
  /** Takes the image formats unless `allowedExtensions` names others. */
  writeStageFile(
    stageDir: string,
    filename: string,
    bytes: Buffer,
    allowedExtensions?: readonly string[],
  ): Promise<{ path: string; sizeBytes: number }>;
  listStageFiles(stageDir: string): Promise<StagedFile[]>;
  /** JSON, whole before the first byte is sent, so that a slow partner keeps no reading of the database open. */
  exportDbSnapshot(): Promise<Buffer[]>;
  getDataGeneration(): number;
  /** The order stays the same while no vector is written. */
  exportVectorPage(
    offset: number,
    limit: number,
  ): { items: { imageId: number; embedding: Buffer }[]; total: number };
  onInvokeError?(channel: string, error: unknown): void;
  onUploadError?(operation: "upload" | "upload-status", error: unknown): void;
}
