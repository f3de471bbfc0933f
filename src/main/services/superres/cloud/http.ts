import { type CloudAccess, withoutSecrets, wordNetworkError } from "@main/lib/cloud-access";
import type { SuperResScale } from "@shared/types";

/** What a service is asked for one picture. Each service answers the bytes of an image of any size. */
export interface CloudJob {
  access: CloudAccess;
  modelName: string;
  image: Buffer;
  scale: SuperResScale;
  shouldCancel?: () => boolean;
}

export interface CloudAnswer {
  ok: boolean;
  status: number;
  contentType: string;
  body: Buffer;
}

/** Long enough for three large images to share a slow line. */
const REQUEST_LIMIT_SECONDS = 180;
const MIME_BY_FIRST_BYTES: Record<string, string> = { ffd8: "image/jpeg", "5249": "image/webp" };

export async function send(url: string, init: RequestInit = {}): Promise<CloudAnswer> {
  const signal = AbortSignal.timeout(REQUEST_LIMIT_SECONDS * 1000);
  try {
    const response = await fetch(url, { ...init, signal });
    const { ok, status, headers } = response;
    const body = Buffer.from(await response.arrayBuffer());
    return { ok, status, contentType: headers.get("content-type") ?? "", body };
  } catch (error) {
    if (signal.aborted) throw new Error(`云端超分请求超时（${REQUEST_LIMIT_SECONDS} 秒），请检查网络后重试`);
    throw wordNetworkError(error, "云端超分服务");
  }
}

export function dataUriPrefix(image: Buffer): string {
  return `data:${MIME_BY_FIRST_BYTES[image.toString("hex", 0, 2)] ?? "image/png"};base64,`;
}

/** A data URI, an address or bare Base64. */
export async function decodeImageRef(reference: string): Promise<Buffer> {
  if (reference.startsWith("data:"))
    return Buffer.from(reference.slice(reference.indexOf(",") + 1), "base64");
  if (!/^https?:\/\//.test(reference)) return Buffer.from(reference, "base64");

  const { ok, status, body } = await send(reference);
  if (!ok) throw new Error(`下载云端结果失败 (HTTP ${status})`);
  return body;
}

/** The non-empty text at a path such as "data.0.url" of a parsed answer. */
export function textAt(json: unknown, path: string): string | undefined {
  const value = path.split(".").reduce<unknown>((inner, key) => Reflect.get(Object(inner), key), json);
  return typeof value === "string" && value !== "" ? value : undefined;
}

/** The start of a service's words, for an error. Keys are hidden before the cut, which could leave half of one. */
export function quote(words: Buffer | string, length: number, access: CloudAccess): string {
  return withoutSecrets(words.toString(), access).slice(0, length);
}
