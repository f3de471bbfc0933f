import { createRequire } from "node:module";
import type { InferenceSession } from "onnxruntime-node";
import { ModelThread, RELEASED } from "./model-thread";
import type { OnnxResults, OnnxTensor } from "./protocol";

type Thread = Pick<ModelThread, "ask" | "stop">;

/**
 * A loaded ONNX model, on a thread of its own: the runtime's promises hide synchronous calls, so a load
 * or a run on the main thread would hold up every request of the window until it ends.
 */
export class OnnxModel {
  private constructor(
    private readonly thread: Thread,
    readonly inputNames: readonly string[],
    readonly outputNames: readonly string[],
  ) {}

  /** From a file's path or from bytes. Fails with the runtime's own message. */
  static async load(
    source: string | Uint8Array,
    options: InferenceSession.SessionOptions,
  ): Promise<OnnxModel> {
    const runtimePath = prepareRuntime();
    const thread = new ModelThread();
    try {
      const { inputNames, outputNames } = await thread.ask({ type: "load", runtimePath, source, options });
      return new OnnxModel(thread, inputNames, outputNames);
    } catch (error) {
      await thread.stop();
      throw error;
    }
  }

  /** Is loaded at its first run. When that fails, the run fails with it and the next one tries again. */
  static deferred(
    { inputNames, outputNames }: OnnxResults["load"],
    load: () => Promise<OnnxModel>,
  ): OnnxModel {
    let loading: Promise<OnnxModel> | undefined;
    let isReleased = false;
    const thread: Thread = {
      async ask(request) {
        if (isReleased) throw new Error(RELEASED);
        loading ??= load().catch((error) => {
          loading = undefined;
          throw error;
        });
        return (await loading).thread.ask(request);
      },
      async stop() {
        isReleased = true;
        await (await loading?.catch(() => null))?.release();
      },
    };
    return new OnnxModel(thread, inputNames, outputNames);
  }

  /** Answers the model's first output. Calls may overlap; they run one after another. */
  run(feeds: Record<string, OnnxTensor>): Promise<OnnxTensor<Float32Array>> {
    return this.thread.ask({ type: "run", feeds });
  }

  /** Answers the named outputs; numbers of another type are converted. */
  fetch(feeds: Record<string, OnnxTensor>, outputNames: readonly string[]): Promise<OnnxResults["fetch"]> {
    return this.thread.ask({ type: "fetch", feeds, outputNames });
  }

  /** Runs that were asked for before still get their answers. */
  release(): Promise<void> {
    return this.thread.stop();
  }
}

/** Gives the path by which a model thread requires the runtime. */
function prepareRuntime(): string {
  // Newer versions of the runtime report to their maker. They read this from the real environment, which a
  // worker thread cannot change.
  process.env.ORT_DISABLE_TELEMETRY = "1";
  const require = createRequire(import.meta.url);
  // Unless this thread holds the native library too, it is unloaded with the first model thread, and the
  // next one fails with "Module did not self-register".
  require("onnxruntime-node");
  return require.resolve("onnxruntime-node");
}
