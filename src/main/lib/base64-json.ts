import { TimeSlice } from "./time-slice";

const PLACEHOLDER = "\0base64\0";
/** A multiple of three, so that the Base64 of the pieces joins up. */
const PIECE_BYTES = 3 * 256 * 1024;

/**
 * The JSON text of a request body that holds the bytes as Base64, once. It is put together in pieces: as one
 * string, a large image would stop the main thread for a third of a second.
 */
export async function jsonWithBase64(bytes: Buffer, bodyWith: (base64: string) => object): Promise<Blob> {
  const escapedPlaceholder = JSON.stringify(PLACEHOLDER).slice(1, -1);
  const [before = "", after = ""] = JSON.stringify(bodyWith(PLACEHOLDER)).split(escapedPlaceholder);

  const pieces: Blob[] = [];
  const slice = new TimeSlice();
  for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
    pieces.push(new Blob([bytes.toString("base64", start, start + PIECE_BYTES)]));
    await slice.yieldIfSpent();
  }
  return new Blob([before, ...pieces, after]);
}
