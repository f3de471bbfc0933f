import { once } from "node:events";
import { availableParallelism } from "node:os";
import { Worker } from "node:worker_threads";
import { limitConcurrency } from "@main/lib/limit-concurrency";
import workerSource from "./worker.cjs?raw";

/** More would only wait for the disk. */
const MAX_THREADS = Math.min(availableParallelism(), 8);
const IDLE_THREAD_LIFE_MS = 10_000;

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
  private readonly whenThreadIsFree = limitConcurrency(MAX_THREADS);
  /** Each with the timer that ends it. */
  private readonly idleThreads = new Map<Worker, NodeJS.Timeout>();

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

  private digest(request: DigestRequest): Promise<Digest> {
    return this.whenThreadIsFree(async () => {
      const thread = this.takeThread();
      thread.postMessage(request);
      // This fails when the thread has crashed, which is then not used again.
      const [answer] = (await once(thread, "message")) as [Answer];
      this.putBack(thread);

      if ("hash" in answer) return answer;
      throw Object.assign(new Error(answer.message), { code: answer.code });
    });
  }

  private takeThread(): Worker {
    const [thread] = this.idleThreads.keys();
    if (!thread) return new Worker(workerSource, { eval: true, execArgv: [] });
    clearTimeout(this.idleThreads.get(thread));
    this.idleThreads.delete(thread);
    thread.ref();
    return thread;
  }

  private putBack(thread: Worker): void {
    const end = () => {
      this.idleThreads.delete(thread);
      void thread.terminate();
    };
    thread.unref();
    this.idleThreads.set(thread, setTimeout(end, IDLE_THREAD_LIFE_MS).unref());
  }
}

export const hashService = new HashService();
