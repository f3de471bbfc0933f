// A local picture has no address that the service could fetch, so it goes into a bucket of the vendor's,
// which removes it after about half an hour.

import { askCloud, type Fetch } from "@main/services/cloud";
import { TaskCancelledError } from "@main/services/task";
import { isRecord } from "@shared/is-record";
import { textOf } from "./findings";
import { causeOf, ERROR_BODY_CHARS, hideKeys } from "./messages";
import { encodePath, type ObjectUpload, signOssPutV1, signOssPutV4 } from "./signatures";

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

type Upload = ObjectUpload & { host: string; body: Buffer<ArrayBuffer> };

export class StorageUploader {
  /** Accounts of newer date are refused the older signature. */
  private sign: (upload: ObjectUpload) => Record<string, string> = signOssPutV1;

  constructor(private readonly fetch: Fetch) {}

  async put(upload: Upload): Promise<void> {
    const signedWith = this.sign;
    let reply = await this.send(upload);
    if (reply.status === 403 && signedWith === signOssPutV1) {
      this.sign = signOssPutV4;
      reply = await this.send(upload);
    }
    if (reply.ok) return;

    const text = withoutKeys(String(reply.body), upload).slice(0, ERROR_BODY_CHARS);
    throw new Error(`OSS 直传失败 HTTP ${reply.status}${text && `：${text}`}`);
  }

  private send(upload: Upload) {
    const { host, objectName, body } = upload;
    return askCloud({
      url: `https://${host}/${encodePath(objectName)}`,
      prepare: () => ({ method: "PUT", headers: this.sign(upload), body }),
      limitSeconds: UPLOAD_LIMIT_SECONDS,
      fetch: this.fetch,
    }).catch((error) => {
      if (error instanceof TaskCancelledError) throw error;
      throw new Error(
        `OSS 直传网络失败（${host}）：${withoutKeys(causeOf(error), upload)}。请检查网络与 OSS 域名是否可解析。`,
      );
    });
  }
}

/** A refusal quotes what was signed, and with it the token. */
function withoutKeys(text: string, { securityToken, accessKeySecret }: ObjectUpload): string {
  return hideKeys(text, securityToken, accessKeySecret);
}

export function ossRegionFromEndpoint(endpoint: string, fallback: string): string {
  return /^oss-([a-z0-9-]+?)(-internal)?(\.aliyuncs\.com)?$/i.exec(endpoint.trim())?.[1] ?? fallback;
}

export function contentTypeOf(extension: string): string {
  return CONTENT_TYPES[extension] ?? "application/octet-stream";
}
