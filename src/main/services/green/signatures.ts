import { createHash, createHmac, randomUUID } from "node:crypto";

interface AccessKey {
  accessKeyId: string;
  accessKeySecret: string;
}

interface ApiCall extends AccessKey {
  host: string;
  action: string;
  version: string;
  /** Form data; "" for a call without parameters. */
  body: string;
}

export interface ObjectUpload extends AccessKey {
  securityToken: string;
  bucket: string;
  objectName: string;
  contentType: string;
}

const ALGORITHM = "ACS3-HMAC-SHA256";

/** The headers of an API call, by the vendor's V3 signature. */
export function signAcs3Rpc(
  call: ApiCall,
  now = new Date(),
  nonce: string = randomUUID(),
): Record<string, string> {
  // The signature wants them sorted by name.
  const headers = {
    ...(call.body && { "content-type": "application/x-www-form-urlencoded" }),
    host: call.host,
    "x-acs-action": call.action,
    "x-acs-content-sha256": sha256Hex(call.body),
    "x-acs-date": now.toISOString().replace(/\.\d+Z$/, "Z"),
    "x-acs-signature-nonce": nonce,
    "x-acs-version": call.version,
  };
  const names = Object.keys(headers).join(";");
  const lines = Object.entries(headers).map(([name, value]) => `${name}:${value.trim()}\n`);
  const canonicalRequest = ["POST", "/", "", lines.join(""), names, sha256Hex(call.body)].join("\n");
  const signature = createHmac("sha256", call.accessKeySecret)
    .update(`${ALGORITHM}\n${sha256Hex(canonicalRequest)}`)
    .digest("hex");
  return {
    ...headers,
    authorization: `${ALGORITHM} Credential=${call.accessKeyId},SignedHeaders=${names},Signature=${signature}`,
  };
}

/** The headers of an upload, by the Object Storage's V1 signature. */
export function signOssPut(upload: ObjectUpload): Record<string, string> {
  const { accessKeyId, accessKeySecret, securityToken, bucket, objectName, contentType } = upload;
  const date = new Date().toUTCString();
  const signed = [
    "PUT",
    "",
    contentType,
    date,
    `x-oss-security-token:${securityToken}`,
    `/${bucket}/${objectName}`,
  ];
  const signature = createHmac("sha1", accessKeySecret).update(signed.join("\n")).digest("base64");
  return {
    date,
    "content-type": contentType,
    "x-oss-security-token": securityToken,
    authorization: `OSS ${accessKeyId}:${signature}`,
  };
}

function sha256Hex(text: string): string {
  return createHash("sha256").update(text).digest("hex");
}
