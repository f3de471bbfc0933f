/*
 * Lets a partner call the handlers that the application opened, by channel name, with one argument
 * from the JSON body.
 */
import { errorCode, errorMessage } from "@shared/errors";
import type { IpcResult } from "@shared/ipc";
import { isRecord } from "@shared/is-record";
import type { FastifyInstance } from "fastify";
import type { ServerAppDeps } from "./deps";
import { refuse } from "./requests";

/** A handler's failure is no failure of HTTP: it travels in the same envelope as a local request's. */
export function addInvokeRoute(app: FastifyInstance, deps: ServerAppDeps): void {
  // A map finds just the entries copied into it, so a channel called "constructor" gets no
  // inherited function.
  const handlers = new Map(Object.entries(deps.invokeHandlers));

  app.post<{ Params: { channel: string } }>("/api/invoke/:channel", async ({ params, body }, reply) => {
    const { channel } = params;
    const handler = handlers.get(channel);
    if (!handler) return refuse(reply, 404, "E_CHANNEL_NOT_ALLOWED", `通道未开放: ${channel}`);

    // From {"args":[1,2]} the handler gets 1; a missing or malformed list gives it undefined.
    const [argument] = isRecord(body) && Array.isArray(body.args) ? body.args : [];
    try {
      return { ok: true, data: await handler(argument) } satisfies IpcResult<unknown>;
    } catch (error) {
      deps.onInvokeError?.(channel, error);
      return {
        ok: false,
        error: { code: errorCode(error), message: errorMessage(error) },
      } satisfies IpcResult<unknown>;
    }
  });
}
