import { availableParallelism } from "node:os";
import { ThreadPool } from "@main/lib/thread-pool";
import workerSource from "./worker.cjs?raw";

/** More would only wait for the disk. */
const MAX_THREADS = Math.min(availableParallelism(), 8);

export interface DigestRequest {
  path: string;
  copyPath?: string;
}

export interface Digest {
  hash: string;
  sizeBytes: number;
}

type Answer = Digest | { message: string; code?: string };

/** Hashes on threads of its own: Node hashes a stream on the calling one, a second for each gigabyte at best. */
class HashService {
  private readonly threads = new ThreadPool<DigestRequest, Answer>(workerSource, MAX_THREADS);

  /** The identity of a file: the SHA-256 of its bytes in lower-case hexadecimal. */
  async sha256(path: string): Promise<string> {
    return (await this.digest({ path })).hash;
  }

  /**
   * Writes a new file, through to the disk, and tells which bytes it got, whatever happened to the source
   * meanwhile. It overwrites nothing; after a failure the caller removes what may have been written.
   */
  copyAndDigest(path: string, copyPath: string): Promise<Digest> {
    return this.digest({ path, copyPath });
  }

  private async digest(request: DigestRequest): Promise<Digest> {
    const answer = await this.threads.ask(request);
    if ("hash" in answer) return answer;
    throw Object.assign(new Error(answer.message), { code: answer.code });
  }
}

export const hashService = new HashService();
