import type { WorkingCopy } from "@main/lib/working-copy";
import type { OnnxModel } from "@main/services/onnx";
import { type EmbeddingProvider, l2Normalize } from "../provider";
import { loadClipModel } from "./clip-model";
import { preprocessImage } from "./preprocess";

export interface ClipVisionOptions {
  id?: string;
  dim?: number;
  /** The side of the model's square input, in pixels. */
  inputSize?: number;
}

/**
 * The vision tower of a CLIP model, run on this machine, once for each picture. A quantised model takes one
 * scale for a whole batch, so there a picture's vector would depend on its neighbours.
 */
export class ClipOnnxProvider implements EmbeddingProvider<WorkingCopy> {
  readonly id: string;
  readonly dim: number;
  readonly inputSize: number;
  private model: OnnxModel | null = null;

  constructor(
    private readonly modelPath: string,
    { id = "clip-vit-b32-onnx", dim = 512, inputSize = 224 }: ClipVisionOptions = {},
  ) {
    this.id = id;
    this.dim = dim;
    this.inputSize = inputSize;
  }

  get ready(): boolean {
    return this.model !== null;
  }

  async init(): Promise<void> {
    if (!this.modelPath) throw new Error("未配置嵌入模型路径");
    this.model = await loadClipModel(this.modelPath);
  }

  async embedImage(image: WorkingCopy): Promise<Float32Array> {
    const model = this.requireModel();
    const side = this.inputSize;
    const data = await preprocessImage(image, side);

    const [inputName = ""] = model.inputNames;
    const output = await model.run({ [inputName]: { data, dims: [1, 3, side, side] } });
    return l2Normalize(output.data.subarray(0, this.dim));
  }

  async dispose(): Promise<void> {
    const { model } = this;
    this.model = null;
    await model?.release();
  }

  private requireModel(): OnnxModel {
    if (!this.model) throw new Error("嵌入模型未初始化");
    return this.model;
  }
}
