import { once } from "node:events";
import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { afterTest } from "./cleanup";

export interface ServedRequest {
  method: string;
  /** The path with its query. */
  url: string;
  headers: IncomingHttpHeaders;
  body: string;
  bytes: Buffer;
}

/** Stands in for a service on the internet until the test has ended, and records what it is asked. */
export async function startHttpServer(answer: (request: ServedRequest) => Response | Promise<Response>) {
  const requests: ServedRequest[] = [];
  const server = createServer(async (incoming, outgoing) => {
    const bytes = await buffer(incoming);
    const { method = "", url = "", headers } = incoming;
    const request = { method, url, headers, body: String(bytes), bytes };
    requests.push(request);
    const response = await answer(request);
    outgoing.writeHead(response.status, Object.fromEntries(response.headers)).end(await response.bytes());
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  afterTest(() => server.close().closeAllConnections());

  return { origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, requests };
}
