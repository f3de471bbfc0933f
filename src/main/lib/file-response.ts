import { type FileHandle, open, readFile, stat } from "node:fs/promises";
import { extname } from "node:path";

const CHUNK_BYTES = 256 * 1024;

const CONTENT_TYPES: Record<string, string> = {
  ".avif": "image/avif",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".tif": "image/tiff",
  ".tiff": "image/tiff",
  ".webp": "image/webp",
};

/** How a TIFF begins, in either order of its bytes. */
const TIFF_MARKS = ["II*\0", "MM\0*"];

/** A file as a response. A file that cannot be opened fails here, while the status can still say so. */
export async function fileResponse(path: string): Promise<Response> {
  const stats = await stat(path);
  if (!stats.isFile()) throw new Error("不是文件");

  // A thumbnail fits into one chunk: a grid of them needs no streams and leaves no file open.
  if (stats.size <= CHUNK_BYTES) {
    const bytes = await readFile(path);
    return respond(bytes, typeOf(path, bytes), bytes.length);
  }
  const file = await open(path);
  try {
    const { buffer } = await file.read(Buffer.alloc(4), 0, 4, 0);
    return respond(streamOf(file), typeOf(path, buffer), stats.size);
  } catch (error) {
    await file.close();
    throw error;
  }
}

function respond(
  body: Uint8Array<ArrayBuffer> | ReadableStream<Uint8Array>,
  type: string,
  bytes: number,
): Response {
  return new Response(body, { headers: { "content-type": type, "content-length": String(bytes) } });
}

/** A browser sees for itself when an ending is wrong, except that it cannot draw a TIFF. */
function typeOf(path: string, bytes: Buffer): string {
  if (TIFF_MARKS.includes(bytes.toString("latin1", 0, 4))) return "image/tiff";
  return CONTENT_TYPES[extname(path).toLowerCase()] ?? "application/octet-stream";
}

/** Closes the file however the stream ends: Windows refuses to move or delete one that is still open. */
function streamOf(file: FileHandle): ReadableStream<Uint8Array> {
  return new ReadableStream({
    async pull(controller) {
      try {
        const { buffer, bytesRead } = await file.read({ buffer: Buffer.allocUnsafe(CHUNK_BYTES) });
        if (bytesRead > 0) return controller.enqueue(buffer.subarray(0, bytesRead));
      } catch (error) {
        await file.close();
        throw error;
      }
      await file.close();
      controller.close();
    },
    cancel: () => file.close(),
  });
}
