import type { WorkingCopy } from "@main/lib/working-copy";
import type { OnnxModel } from "@main/services/onnx";
import { errorMessage } from "@shared/errors";
import { type EmbeddingProvider, l2Normalize } from "../provider";
import { loadClipModel } from "./clip-model";
import { preprocessImage } from "./preprocess";

export interface ClipVisionOptions {
  id?: string;
  dim?: number;
  /** The side of the model's square input, in pixels. */
  inputSize?: number;
}

/** How the runtime words it when a model was exported for one image at a time. */
const BATCH_REFUSED = /batch|dim|shape/i;

/** The vision tower of a CLIP model, run on this machine. */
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
    return this.embedInput(model, await preprocessImage(image, this.inputSize));
  }

  async embedImages(images: readonly WorkingCopy[]): Promise<Float32Array[]> {
    const model = this.requireModel();
    const inputs = await Promise.all(images.map((image) => preprocessImage(image, this.inputSize)));
    const batch = inputs.length > 1 ? await this.embedAsBatch(model, inputs) : null;
    return batch ?? Promise.all(inputs.map((input) => this.embedInput(model, input)));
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

  private async embedInput(model: OnnxModel, input: Float32Array): Promise<Float32Array> {
    return this.vectorAt(await this.run(model, [input]), 0);
  }

  /** Null when this model has to take the images one by one. */
  private async embedAsBatch(model: OnnxModel, inputs: Float32Array[]): Promise<Float32Array[] | null> {
    try {
      const output = await this.run(model, inputs);
      // In a wider output, an image would be given values that belong to the one before it.
      if (output.length !== inputs.length * this.dim) return null;
      return inputs.map((_, index) => this.vectorAt(output, index));
    } catch (error) {
      if (BATCH_REFUSED.test(errorMessage(error))) return null;
      throw error;
    }
  }

  private async run(model: OnnxModel, inputs: Float32Array[]): Promise<Float32Array> {
    const side = this.inputSize;
    const data = new Float32Array(inputs.length * 3 * side * side);
    for (const [index, input] of inputs.entries()) data.set(input, index * input.length);

    const [inputName = ""] = model.inputNames;
    const output = await model.run({ [inputName]: { data, dims: [inputs.length, 3, side, side] } });
    return output.data;
  }

  private vectorAt(output: Float32Array, index: number): Float32Array {
    return l2Normalize(output.subarray(index * this.dim, (index + 1) * this.dim));
  }
}
