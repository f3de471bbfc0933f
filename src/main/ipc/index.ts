import { describeError, logError } from "@main/services/logger";
import { errorCode, errorMessage, shouldSilenceIpcLog } from "@shared/errors";
import type {
  IpcArgs,
  IpcChannel,
  IpcData,
  IpcError,
  IpcEventChannel,
  IpcEventMap,
  IpcResult,
} from "@shared/ipc";
import { shell } from "@shell/index";

export type IpcHandler<C extends IpcChannel> = (...args: IpcArgs<C>) => IpcData<C> | Promise<IpcData<C>>;

const handlers = new Map<IpcChannel, unknown>();

/** Registers the one handler of a channel. Whatever it returns or throws, the page gets an envelope. */
export function ipcHandle<C extends IpcChannel>(channel: C, handler: IpcHandler<C>): void {
  handlers.set(channel, handler);
  shell.bridge.handle(channel, async (...args): Promise<IpcResult<unknown>> => {
    try {
      // The pages are compiled against the same catalogue.
      return { ok: true, data: await handler(...(args as IpcArgs<C>)) };
    } catch (error) {
      if (!shouldSilenceIpcLog(error)) {
        const { message, stack } = describeError(error);
        logError("MAIN", `[ipc] ${channel} 失败: ${message}`, stack);
      }
      return { ok: false, error: ipcError(error) };
    }
  });
}

/** A channel's handler without the envelope, for the LAN host, which runs it on behalf of a partner. */
export function handlerOf<C extends IpcChannel>(channel: C): IpcHandler<C> {
  const handler = handlers.get(channel);
  if (!handler) throw new Error(`通道未注册: ${channel}`);
  return handler as IpcHandler<C>;
}

function ipcError(error: unknown): IpcError {
  return { code: errorCode(error), message: errorMessage(error) };
}

class IpcEventEmitter {
  /** Nothing is queued: an event that is sent before the window opens reaches nobody. */
  emit<C extends IpcEventChannel>(channel: C, payload: IpcEventMap[C]): void {
    for (const window of shell.windows.all()) {
      if (!window.isDestroyed()) window.send(channel, payload);
    }
  }
}

export const ipcEvents = new IpcEventEmitter();
