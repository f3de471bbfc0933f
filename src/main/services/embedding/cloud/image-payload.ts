import { TimeSlice } from "@main/lib/time-slice";

const PLACEHOLDER = "\0image\0";
/** A multiple of three, so that the Base64 of the pieces joins up. */
const PIECE_BYTES = 3 * 256 * 1024;

const MIME_BY_FIRST_BYTES: Record<string, string> = { "8950": "image/png", "5249": "image/webp" };

/**
 * The JSON text of a body that holds the image as a data URI. It is put together in pieces: as one
 * string, a large image would stop the main thread for a third of a second.
 */
export async function imagePayload(bytes: Buffer, bodyWith: (dataUri: string) => object): Promise<Blob> {
  const [before, after] = JSON.stringify(bodyWith(PLACEHOLDER)).split(JSON.stringify(PLACEHOLDER));
  const mime = MIME_BY_FIRST_BYTES[bytes.toString("hex", 0, 2)] ?? "image/jpeg";

  const pieces: Blob[] = [];
  const slice = new TimeSlice();
  for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
    pieces.push(new Blob([bytes.toString("base64", start, start + PIECE_BYTES)]));
    await slice.yieldIfSpent();
  }
  return new Blob([`${before}"data:${mime};base64,`, ...pieces, `"${after}`]);
}
