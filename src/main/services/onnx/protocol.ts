/** The messages between an `OnnxModel` and its thread, which answers them one by one, in order. */
import type { InferenceSession } from "onnxruntime-node";

/**
 * The request type `fetch` sends these as `feeds` by input name, and the worker builds one runtime
 * tensor from each.
 */
export interface OnnxTensor<Data = Float32Array | BigInt64Array> {
  /**
   * The array's class is the only type tag: the worker makes a Float32Array a float32 tensor and
   * anything else an int64 one.
   */
  data: Data;
  dims: readonly number[];
}

export type OnnxRequest =
  | {
      type: "load";
      runtimePath: string;
      source: string | Uint8Array;
      options: InferenceSession.SessionOptions;
    }
  | { type: "run"; feeds: Record<string, OnnxTensor> }
  | { type: "fetch"; feeds: Record<string, OnnxTensor>; outputNames: readonly string[] }
  | { type: "release" };

export interface OnnxResults {
  load: { inputNames: readonly string[]; outputNames: readonly string[] };
  run: OnnxTensor<Float32Array>;
  /**
   * A requested name that the model does not put out is left out of the answer without an error.
   */
  fetch: Partial<Record<string, OnnxTensor<Float32Array>>>;
  release: undefined;
}

export type OnnxReply = { result: unknown } | { error: string };
