import { createHash, createHmac } from "node:crypto";
import { TimeSlice } from "@main/lib/time-slice";

export interface SignParams {
  secretId: string;
  secretKey: string;
  host: string;
  service: string;
  /** The body exactly as it is sent. */
  payload: string | Blob;
  action: string;
  version: string;
  region?: string;
}

const ALGORITHM = "TC3-HMAC-SHA256";
const SIGNED_HEADERS = "content-type;host";

/** The header fields of a Tencent Cloud API 3.0 request that posts JSON. */
export async function signTencentTC3(params: SignParams): Promise<Record<string, string>> {
  const { secretId, secretKey, host, service, payload, action, version, region = "ap-beijing" } = params;
  const now = new Date();
  const timestamp = String(Math.floor(now.getTime() / 1000));
  const date = now.toISOString().slice(0, 10);
  const scope = `${date}/${service}/tc3_request`;

  const canonicalHeaders = `content-type:application/json\nhost:${host}\n`;
  const canonicalRequest = ["POST", "/", "", canonicalHeaders, SIGNED_HEADERS, await sha256Hex(payload)].join(
    "\n",
  );
  const stringToSign = [ALGORITHM, timestamp, scope, await sha256Hex(canonicalRequest)].join("\n");
  const signingKey = hmac(hmac(hmac(`TC3${secretKey}`, date), service), "tc3_request");
  const signature = hmac(signingKey, stringToSign).toString("hex");

  return {
    Host: host,
    "X-TC-Action": action,
    "X-TC-Version": version,
    "X-TC-Timestamp": timestamp,
    "X-TC-Region": region,
    "X-TC-Language": "zh-CN",
    Authorization: `${ALGORITHM} Credential=${secretId}/${scope}, SignedHeaders=${SIGNED_HEADERS}, Signature=${signature}`,
  };
}

/** In pieces, since the payload may hold an image of 50 MB. */
async function sha256Hex(data: string | Blob): Promise<string> {
  const hash = createHash("sha256");
  const slice = new TimeSlice();
  for await (const piece of new Blob([data]).stream()) {
    hash.update(piece);
    await slice.yieldIfSpent();
  }
  return hash.digest("hex");
}

function hmac(key: string | Buffer, text: string): Buffer {
  return createHmac("sha256", key).update(text).digest();
}
