import { isPartnerMachine } from "@renderer/stores/remote-store";
import { LAN_REMOTE_FORWARD_CHANNELS } from "@shared/api";
import type { IpcArgs, IpcChannel, IpcData } from "@shared/ipc";
import { IpcInvokeError, invokeLocal, openEnvelope } from "./invoke-local";

export { IpcInvokeError, invokeLocal };

/** Those that are no task, and that the end of the program would leave half done. */
const LONG_REQUESTS: readonly IpcChannel[] = [
  "images:export",
  "images:delete",
  "trash:restore",
  "trash:purge",
  "sync:apply",
  "dedupe:export",
  "infringement:export-images",
  "risk:package-export",
  "remote:upload-file",
  "remote:download-files",
  "embedding:download-model-file",
  "superres:download-model",
  "removebg:download-model",
  "segment:download-model",
  "downloads:wait",
];
let longRequestsUnderWay = 0;

export function hasLongRequestUnderWay(): boolean {
  return longRequestsUnderWay > 0;
}

/**
 * The pages' request to the main process: gives the reply's data or throws an `IpcInvokeError`.
 * On a partner machine the request may go to the host instead.
 */
export async function invoke<C extends IpcChannel>(channel: C, ...args: IpcArgs<C>): Promise<IpcData<C>> {
  if (!LONG_REQUESTS.includes(channel)) return send(channel, args);
  longRequestsUnderWay++;
  try {
    return await send(channel, args);
  } finally {
    longRequestsUnderWay--;
  }
}

async function send<C extends IpcChannel>(channel: C, args: IpcArgs<C>): Promise<IpcData<C>> {
  if (isPartnerMachine() && FORWARD_CHANNELS.has(channel)) {
    return openEnvelope(await invokeLocal("remote:invoke", { channel, args })) as IpcData<C>;
  }
  return invokeLocal(channel, ...args);
}

const FORWARD_CHANNELS = new Set(LAN_REMOTE_FORWARD_CHANNELS);
