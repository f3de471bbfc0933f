export { OnnxModel } from "./onnx-model";
export type { OnnxTensor } from "./protocol";
