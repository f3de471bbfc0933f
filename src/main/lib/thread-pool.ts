import { once } from "node:events";
import { type Transferable, Worker } from "node:worker_threads";
import { limitConcurrency } from "@shared/limit-concurrency";

const IDLE_LIFE_MS = 10_000;

/** Threads that compute what would hold the main one. Each is sent one request at a time, and ends when idle. */
export class ThreadPool<Request, Answer> {
  private readonly whenThreadIsFree;
  /** Each with the timer that ends it. */
  private readonly idleThreads = new Map<Worker, NodeJS.Timeout>();

  /** The source is the text of a plain script, which needs no bundle of its own. */
  constructor(
    private readonly source: string,
    maxThreads: number,
    private readonly idleLifeMs = IDLE_LIFE_MS,
  ) {
    this.whenThreadIsFree = limitConcurrency(maxThreads);
  }

  /** What is handed over instead of copied is empty here afterwards. */
  ask(request: Request, handedOver: Transferable[] = []): Promise<Answer> {
    return this.whenThreadIsFree(async () => {
      const thread = this.takeThread();
      thread.postMessage(request, handedOver);
      // This fails when the thread has crashed, which is then not used again.
      const [answer] = (await once(thread, "message")) as [Answer];
      this.putBack(thread);
      return answer;
    });
  }

  private takeThread(): Worker {
    const [thread] = this.idleThreads.keys();
    // Inherited flags could make the text an ES module.
    if (!thread) return new Worker(this.source, { eval: true, execArgv: [] });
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
    this.idleThreads.set(thread, setTimeout(end, this.idleLifeMs).unref());
  }
}
