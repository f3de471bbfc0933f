import { once } from "node:events";
import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { afterTest } from "./cleanup";

export interface CloudRequest {
  headers: IncomingHttpHeaders;
  body: string;
}

/** A vendor's embedding service on this machine; `endpoint` goes into the provider's configuration. */
export async function startEmbeddingCloud(answer: (request: CloudRequest) => Response | Promise<Response>) {
  const requests: CloudRequest[] = [];
  const server = createServer(async (incoming, outgoing) => {
    const request = { headers: incoming.headers, body: await text(incoming) };
    requests.push(request);
    const response = await answer(request);
    outgoing.writeHead(response.status).end(await response.text());
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  afterTest(() => server.close().closeAllConnections());

  return { endpoint: `http://127.0.0.1:${(server.address() as AddressInfo).port}/embeddings`, requests };
}

/** A successful answer as each vendor words it. */
export const cloudAnswers = {
  volcengine: (embedding: unknown) => Response.json({ data: [{ embedding }] }),
  aliyun: (embedding: unknown) => Response.json({ output: { embeddings: [{ embedding }] } }),
  tencent: (embedding: unknown) => Response.json({ Response: { Data: embedding } }),
};
