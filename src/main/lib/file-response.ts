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

/** A file as a response. A file that cannot be opened fails here, while the status can still say so. */
export async function fileResponse(path: string): Promise<Response> {
  const stats = await stat(path);
  if (!stats.isFile()) throw new Error("不是文件");

  // A thumbnail fits into one chunk: a grid of them needs no streams and leaves no file open.
  const body = stats.size <= CHUNK_BYTES ? await readFile(path) : streamOf(await open(path));
  return new Response(body, {
    headers: {
      "content-type": CONTENT_TYPES[extname(path).toLowerCase()] ?? "application/octet-stream",
      "content-length": String(body instanceof Uint8Array ? body.length : stats.size),
    },
  });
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
