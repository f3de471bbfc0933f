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
  region: string;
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
export function signOssPutV1(upload: ObjectUpload): Record<string, string> {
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

/** The same by the V4 signature. */
export function signOssPutV4(upload: ObjectUpload, now = new Date()): Record<string, string> {
  const { accessKeyId, accessKeySecret, securityToken, bucket, region, objectName, contentType } = upload;
  const time = now.toISOString().replace(/[-:]|\.\d+/g, "");
  // The signature wants them sorted by name.
  const headers = {
    "content-type": contentType,
    "x-oss-content-sha256": "UNSIGNED-PAYLOAD",
    "x-oss-date": time,
    "x-oss-security-token": securityToken,
  };
  const lines = Object.entries(headers).map(([name, value]) => `${name}:${value}`);
  const path = `/${bucket}/${encodePath(objectName)}`;
  const canonicalRequest = ["PUT", path, "", ...lines, "", "", "UNSIGNED-PAYLOAD"].join("\n");

  const scope = [time.slice(0, 8), region, "oss", "aliyun_v4_request"];
  const key = scope.reduce<string | Buffer>(hmacSha256, `aliyun_v4${accessKeySecret}`);
  const signed = ["OSS4-HMAC-SHA256", time, scope.join("/"), sha256Hex(canonicalRequest)].join("\n");
  const signature = hmacSha256(key, signed).toString("hex");
  return {
    ...headers,
    authorization: `OSS4-HMAC-SHA256 Credential=${accessKeyId}/${scope.join("/")},Signature=${signature}`,
  };
}

/** An object's name as it stands in its address. */
export function encodePath(objectName: string): string {
  return objectName.split("/").map(encodeURIComponent).join("/");
}

function hmacSha256(key: string | Buffer, text: string): Buffer {
  return createHmac("sha256", key).update(text).digest();
}

function sha256Hex(text: string): string {
  return createHash("sha256").update(text).digest("hex");
}
