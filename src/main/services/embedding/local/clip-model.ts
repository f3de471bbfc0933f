import { loadOnCpu, type OnnxModel } from "@main/services/onnx";

/** Two threads leave the seller's machine usable while a whole library is embedded. */
export function loadClipModel(modelPath: string): Promise<OnnxModel> {
  return loadOnCpu(modelPath, { interOpNumThreads: 2, intraOpNumThreads: 2 });
}
