/** The envelope of every reply: a handler's failure arrives in it, not as a failed call. */
export type IpcResult<T> = { ok: true; data: T } | { ok: false; error: IpcError };

export interface IpcError {
  /** An `AppErrorCode` as a rule; an error of the system or the database keeps its own ("ENOENT"). */
  code: string;
  message: string;
}

// biome-ignore lint/suspicious/noConfusingVoidType: it becomes the return type of handlers and calls
export type Nothing = void;

/** The models that are downloaded, by what they serve. */
export type DownloadKind = "embedding" | "superres" | "removebg" | "segment";

export interface DownloadedModel {
  path: string;
  sizeBytes: number;
}

/** An unusable image is an answer, with `ok` false and the reason in `error`, not a failed request. */
export interface ImageCheck {
  ok: boolean;
  width?: number;
  height?: number;
  error?: string;
}
