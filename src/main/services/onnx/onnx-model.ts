import { createRequire } from "node:module";
import type { InferenceSession } from "onnxruntime-node";
import { ModelThread } from "./model-thread";
import type { OnnxTensor } from "./protocol";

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
  release(): Promise<void> {
    return this.thread.stop();
  }
}
