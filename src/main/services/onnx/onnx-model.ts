/// <reference path="./raw-import.d.ts" />
import { createRequire } from "node:module";
import { Worker } from "node:worker_threads";
import type { InferenceSession } from "onnxruntime-node";
import type { OnnxReply, OnnxRequest, OnnxResults, OnnxTensor } from "./protocol";
import workerSource from "./worker.cjs?raw";

/**
 * A loaded ONNX model, on a thread of its own: the runtime's promises hide synchronous calls, so a load
 * or a run on the main thread would hold up every request of the window until it ends.
 */
export class OnnxModel {
  private constructor(
    private readonly thread: ModelThread,
    readonly inputNames: readonly string[],
  ) {}

  /** Fails with the runtime's own message. */
  static async load(modelPath: string, options: InferenceSession.SessionOptions): Promise<OnnxModel> {
    const runtimePath = createRequire(import.meta.url).resolve("onnxruntime-node");
    const thread = new ModelThread();
    try {
      const { inputNames } = await thread.ask({ type: "load", runtimePath, modelPath, options });
      return new OnnxModel(thread, inputNames);
    } catch (error) {
      await thread.stop();
      throw error;
    }
  }

  /** Answers the model's first output. Calls may overlap; they run one after another. */
  run(feeds: Record<string, OnnxTensor>): Promise<OnnxTensor<Float32Array>> {
    return this.thread.ask({ type: "run", feeds });
  }

  /** Runs that were asked for before still get their answers. */
  async release(): Promise<void> {
    try {
      await this.thread.ask({ type: "release" });
    } finally {
      await this.thread.stop();
    }
  }
}

class ModelThread {
  // Starting from text needs no second bundle. Inherited flags could make that text an ES module.
  private readonly worker = new Worker(workerSource, { eval: true, execArgv: [] });
  private readonly waiting: ((reply: OnnxReply) => void)[] = [];
  private endReason: string | null = null;

  constructor() {
    this.worker.on("message", (reply: OnnxReply) => {
      this.waiting.shift()?.(reply);
      // An idle model must not keep the process alive.
      if (this.waiting.length === 0) this.worker.unref();
    });
    this.worker.on("error", (error) => this.end(error.message));
    this.worker.on("exit", () => this.end("模型已释放"));
  }

  async ask<Request extends OnnxRequest>(request: Request): Promise<OnnxResults[Request["type"]]> {
    if (this.endReason !== null) throw new Error(this.endReason);
    this.worker.postMessage(request);
    this.worker.ref();
    const reply = await new Promise<OnnxReply>((resolve) => this.waiting.push(resolve));
    if ("error" in reply) throw new Error(reply.error);
    return reply.result as OnnxResults[Request["type"]];
  }

  async stop(): Promise<void> {
    await this.worker.terminate();
  }

  private end(reason: string): void {
    this.endReason ??= reason;
    for (const answer of this.waiting.splice(0)) answer({ error: this.endReason });
  }
}
