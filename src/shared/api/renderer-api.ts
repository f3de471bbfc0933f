import type { IpcArgs, IpcChannel, IpcData, IpcEventChannel, IpcEventMap, IpcResult } from "@shared/ipc";

/** The bridge, `window.api`: all that a page sees of the main process. */
export interface RendererApi {
  invoke<C extends IpcChannel>(channel: C, ...args: IpcArgs<C>): Promise<IpcResult<IpcData<C>>>;
  /** Sends the request on to the LAN host. The data of a success is the host's own envelope. */
  remoteInvoke(channel: IpcChannel, args: unknown[]): Promise<IpcResult<unknown>>;
  /** Returns the function that ends this one subscription. */
  on<E extends IpcEventChannel>(channel: E, callback: (payload: IpcEventMap[E]) => void): () => void;
  /** The absolute path of a file that the user dropped on the page. */
  filePath(file: File): string;
  /** Writes to the error log without waiting for an answer. */
  logClientError(message: string, stack?: string): void;
}
