// A local picture has no address that the service could fetch, so it goes into a bucket of the vendor's,
// which removes it after about half an hour.

import { isRecord } from "@main/lib/is-record";
import { causeOf, ERROR_BODY_CHARS, exchange, type Fetch, hideKeys } from "./exchange";
import { textOf } from "./findings";
import { type ObjectUpload, signOssPut } from "./signatures";

/** Long enough for three files of 50 MB to share a slow uplink. */
const UPLOAD_LIMIT_SECONDS = 300;

const CONTENT_TYPES: Record<string, string> = {
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".png": "image/png",
  ".webp": "image/webp",
  ".bmp": "image/bmp",
  ".tif": "image/tiff",
  ".tiff": "image/tiff",
  ".heic": "image/heic",
  ".avif": "image/avif",
};

export function readUploadCredential(data: unknown) {
  const fields = isRecord(data) ? data : {};
  const credential = {
    accessKeyId: textOf(fields.AccessKeyId),
    accessKeySecret: textOf(fields.AccessKeySecret),
    securityToken: textOf(fields.SecurityToken),
    bucket: textOf(fields.BucketName),
    objectPrefix: textOf(fields.FileNamePrefix),
    storageHost: textOf(fields.OssInternetEndPoint).replace(/^https?:\/\/|\/+$/gi, ""),
  };
  if (Object.values(credential).every(Boolean)) return credential;

  const names = isRecord(data) ? Object.keys(data).join(", ") : "(Data 为空)";
  throw new Error(
    `DescribeUploadToken 返回缺少上传凭证字段（实际字段：${names}）。请检查阿里云内容安全 AccessKey 权限是否包含 yundun-green-web。`,
  );
}

export async function ossPutObject(
  fetch: Fetch,
  upload: ObjectUpload & { host: string; body: Buffer<ArrayBuffer> },
): Promise<void> {
  const { host, objectName, body } = upload;
  // A refusal quotes what was signed, and with it the token.
  const hide = (text: string) => hideKeys(text, upload.securityToken, upload.accessKeySecret);
  const url = `https://${host}/${objectName.split("/").map(encodeURIComponent).join("/")}`;
  const request = { method: "PUT", headers: signOssPut(upload), body };

  const { status, text } = await exchange(fetch, url, request, UPLOAD_LIMIT_SECONDS).catch((error) => {
    throw new Error(
      `OSS 直传网络失败（${host}）：${hide(causeOf(error))}。请检查网络与 OSS 域名是否可解析。`,
    );
  });
  if (status >= 200 && status < 300) return;
  throw new Error(`OSS 直传失败 HTTP ${status}${text && `：${hide(text).slice(0, ERROR_BODY_CHARS)}`}`);
}

export function ossRegionFromEndpoint(endpoint: string, fallback: string): string {
  return /^oss-([a-z0-9-]+?)(-internal)?(\.aliyuncs\.com)?$/i.exec(endpoint.trim())?.[1] ?? fallback;
}

export function contentTypeOf(extension: string): string {
  return CONTENT_TYPES[extension] ?? "application/octet-stream";
}
