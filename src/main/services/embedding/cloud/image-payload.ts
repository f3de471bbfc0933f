import { jsonWithBase64 } from "@main/lib/base64-json";

const MIME_BY_FIRST_BYTES: Record<string, string> = { "8950": "image/png", "5249": "image/webp" };

/** The JSON text of a body that holds the image as a data URI. */
export function imagePayload(bytes: Buffer, bodyWith: (dataUri: string) => object): Promise<Blob> {
  const mime = MIME_BY_FIRST_BYTES[bytes.toString("hex", 0, 2)] ?? "image/jpeg";
  return jsonWithBase64(bytes, (base64) => bodyWith(`data:${mime};base64,${base64}`));
}
