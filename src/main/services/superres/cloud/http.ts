import {
  askCloud,
  type CloudAccess,
  type CloudReply,
  type CloudRequest,
  withoutSecrets,
  wordNetworkError,
} from "@main/services/cloud";
import type { SuperResScale } from "@shared/types";

/** What a service is asked for one picture. Each service answers the bytes of an image of any size. */
export interface CloudJob {
  access: CloudAccess;
  modelName: string;
  image: Buffer;
  scale: SuperResScale;
}

/** Long enough for three large images to share a slow line. */
const REQUEST_LIMIT_SECONDS = 180;
const MIME_BY_FIRST_BYTES: Record<string, string> = { ffd8: "image/jpeg", "5249": "image/webp" };

export function send(request: Omit<CloudRequest, "limitSeconds">): Promise<CloudReply> {
  return askCloud({ ...request, limitSeconds: REQUEST_LIMIT_SECONDS }).catch((error) => {
    throw wordNetworkError(error, "云端放大服务");
  });
}

export function dataUriPrefix(image: Buffer): string {
  return `data:${MIME_BY_FIRST_BYTES[image.toString("hex", 0, 2)] ?? "image/png"};base64,`;
}

/** A data URI, an address or bare Base64. */
export async function decodeImageRef(reference: string): Promise<Buffer> {
  if (reference.startsWith("data:"))
    return Buffer.from(reference.slice(reference.indexOf(",") + 1), "base64");
  if (!/^https?:\/\//.test(reference)) return Buffer.from(reference, "base64");

  const { ok, status, body } = await send({ url: reference, prepare: () => ({}), isPaidFor: true });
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
