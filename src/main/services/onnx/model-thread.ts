/// <reference path="./raw-import.d.ts" />
// A thread that is ended while it is inside the native runtime aborts the whole process. So a thread is
// stopped only after its last answer, and the process exits only after `stopModelThreads`.

import { Worker } from "node:worker_threads";
import type { OnnxReply, OnnxRequest, OnnxResults } from "./protocol";
import workerSource from "./worker.cjs?raw";

export const RELEASED = "模型已释放";

const liveThreads = new Set<ModelThread>();
let isExiting = false;

export class ModelThread {
  private readonly worker: Worker;
  private readonly waiting: ((reply: OnnxReply) => void)[] = [];
  private endReason: string | null = null;
  private stopped?: Promise<void>;

  constructor() {
    if (isExiting) throw new Error("应用正在退出");
    // Starting from text needs no second bundle. Inherited flags could make that text an ES module.
    this.worker = new Worker(workerSource, { eval: true, execArgv: [] });
    liveThreads.add(this);

    this.worker.on("message", (reply: OnnxReply) => {
      this.waiting.shift()?.(reply);
      // An idle model must not keep the process alive.
      if (this.waiting.length === 0) this.worker.unref();
    });
    this.worker.on("error", (error) => this.end(error.message));
    this.worker.on("exit", () => this.end(RELEASED));
  }

  async ask<Request extends OnnxRequest>(request: Request): Promise<OnnxResults[Request["type"]]> {
    if (this.endReason !== null) throw new Error(this.endReason);
    this.worker.postMessage(request);
    this.worker.ref();
    const reply = await new Promise<OnnxReply>((resolve) => this.waiting.push(resolve));
    if ("error" in reply) throw new Error(reply.error);
    return reply.result as OnnxResults[Request["type"]];
  }

  stop(): Promise<void> {
    this.stopped ??= this.releaseAndTerminate();
    return this.stopped;
  }

  private async releaseAndTerminate(): Promise<void> {
    const released = this.ask({ type: "release" });
    this.endReason ??= RELEASED;
    await Promise.allSettled([released]);
    await this.worker.terminate();
    liveThreads.delete(this);
  }

  private end(reason: string): void {
    this.endReason ??= reason;
    for (const answer of this.waiting.splice(0)) answer({ error: this.endReason });
  }
}

/** Also stops the threads that no service holds, such as that of a download on trial. None starts afterwards. */
export async function stopModelThreads(): Promise<void> {
  isExiting = true;
  await Promise.all(Array.from(liveThreads, (thread) => thread.stop()));
}
