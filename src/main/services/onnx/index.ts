export { stopModelThreads } from "./model-thread";
export { OnnxModel } from "./onnx-model";
export type { OnnxTensor } from "./protocol";
