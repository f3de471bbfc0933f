import type { IpcArgs, IpcChannel, IpcData, IpcResult } from "@shared/ipc";

/** A failed request. The message is a complete sentence for the user. */
export class IpcInvokeError extends Error {
  override readonly name = "IpcInvokeError";
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

/** Asks this machine's own main process, even where `invoke` would forward the request to the host. */
export async function invokeLocal<C extends IpcChannel>(
  channel: C,
  ...args: IpcArgs<C>
): Promise<IpcData<C>> {
  return openEnvelope(await window.api.invoke(channel, ...args));
}

/** The envelope of a forwarded request comes from another machine, so even its form may be wrong. */
export function openEnvelope<T>(reply: IpcResult<T> | undefined): T {
  if (reply?.ok) return reply.data;
  throw new IpcInvokeError(reply?.error?.code ?? "E_UNKNOWN", reply?.error?.message || "未知原因");
}
