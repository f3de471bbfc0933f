import { createHmac, hash } from "node:crypto";

interface VolcRequest {
  accessKey: string;
  secretKey: string;
  host: string;
  region: string;
  service: string;
  /** With its keys in order. */
  query: string;
  body: string;
}

const ALGORITHM = "HMAC-SHA256";
const CONTENT_TYPE = "application/json";
const SIGNED_HEADERS = "content-type;host;x-content-sha256;x-date";

/** The headers of a POST to "/", with Volcengine's V4 signature. */
export function signVolcV4(request: VolcRequest, now = new Date()): Record<string, string> {
  const { accessKey, secretKey, host, region, service, query, body } = request;
  const time = now.toISOString().replace(/[-:]|\.\d+/g, "");
  const payloadHash = hash("sha256", body);
  const canonicalRequest = [
    "POST",
    "/",
    query,
    `content-type:${CONTENT_TYPE}`,
    `host:${host}`,
    `x-content-sha256:${payloadHash}`,
    `x-date:${time}`,
    "",
    SIGNED_HEADERS,
    payloadHash,
  ].join("\n");

  const scopeParts = [time.slice(0, 8), region, service, "request"];
  const scope = scopeParts.join("/");
  const signingKey = scopeParts.reduce<Buffer>(hmac, Buffer.from(secretKey));
  const signature = hmac(signingKey, [ALGORITHM, time, scope, hash("sha256", canonicalRequest)].join("\n"));
  return {
    "Content-Type": CONTENT_TYPE,
    Host: host,
    "X-Date": time,
    "X-Content-Sha256": payloadHash,
    Authorization: `${ALGORITHM} Credential=${accessKey}/${scope}, SignedHeaders=${SIGNED_HEADERS}, Signature=${signature.toString("hex")}`,
  };
}

function hmac(key: Buffer, text: string): Buffer {
  return createHmac("sha256", key).update(text).digest();
}
