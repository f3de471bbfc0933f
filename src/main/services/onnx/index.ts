export { gpuExecutionProviders, loadOnCpu, loadOnDevice, unusableFile } from "./devices";
export { type LoadOutcome, ModelHolder } from "./model-holder";
export { stopModelThreads } from "./model-thread";
export { OnnxModel } from "./onnx-model";
export type { OnnxTensor } from "./protocol";
