import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";

/** Every read waits its turn in the thread pool, behind the pictures being decoded: few large reads win. */
const READ_BYTES = 1024 * 1024;

export class HashService {
  /** The identity of a file: the SHA-256 of its bytes in lower-case hexadecimal. */
  async sha256(path: string): Promise<string> {
    const hash = createHash("sha256");
    for await (const chunk of createReadStream(path, { highWaterMark: READ_BYTES })) hash.update(chunk);
    return hash.digest("hex");
  }
}

export const hashService = new HashService();
