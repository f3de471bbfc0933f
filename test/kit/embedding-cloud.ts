import { type ServedRequest, startHttpServer } from "./http-server";

/** A vendor's embedding service on this machine; `endpoint` goes into the provider's configuration. */
export async function startEmbeddingCloud(answer: (request: ServedRequest) => Response | Promise<Response>) {
  const { origin, requests } = await startHttpServer(answer);
  return { endpoint: `${origin}/embeddings`, requests };
}

/** A successful answer as each vendor words it. */
export const cloudAnswers = {
  volcengine: (embedding: unknown) => Response.json({ data: [{ embedding }] }),
  aliyun: (embedding: unknown) => Response.json({ output: { embeddings: [{ embedding }] } }),
  tencent: (embedding: unknown) => Response.json({ Response: { Data: embedding } }),
};
