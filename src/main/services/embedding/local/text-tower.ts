/*
 * Turns a text into a unit vector: the tokenizer makes ids and a mask of fixed length, the model
 * runs on them, and the normalized result is kept for the next call with the same text. init must
 * come before embedText. dispose drops the model and the kept vectors, and the tower then refuses
 * work until init is called again.
 */
import type { OnnxModel } from "@main/services/onnx";
import { l2Normalize, type TextEmbedder } from "../provider";
import { loadClipModel } from "./clip-model";
import { CLIP_CONTEXT_LEN, CLIP_EOT, type ClipBpeTokenizer } from "./tokenizer";

export interface ClipTextOptions {
  id?: string;
  dim?: number;
}

/**
 * Decides by name what an input is fed: a name with "attention" or "mask" gets the mask, and any
 * other gets the ids.
 */
const MASK_INPUT = /attention|mask/i;

/** The text tower of a CLIP model, run on this machine. */
export class ClipTextOnnxProvider implements TextEmbedder {
  readonly id: string;
  readonly dim: number;
  private model: OnnxModel | null = null;
  /**
   * Keyed by the trimmed text. It grows with each new text and is emptied only by dispose.
   */
  private readonly vectorsByText = new Map<string, Float32Array>();

  constructor(
    private readonly modelPath: string,
    private readonly tokenizer: ClipBpeTokenizer,
    { id = "clip-vit-b32-text-onnx", dim = 512 }: ClipTextOptions = {},
  ) {
    this.id = id;
    this.dim = dim;
  }

  get ready(): boolean {
    return this.model !== null;
  }

  async init(): Promise<void> {
    if (!this.modelPath) throw new Error("未配置文本模型路径");
    this.model = await loadClipModel(this.modelPath);
  }

  /** The vector is the caller's own copy. */
  async embedText(text: string): Promise<Float32Array> {
    if (!this.model) throw new Error("文本模型未初始化");
    const trimmed = text.trim();
    const vector = this.vectorsByText.get(trimmed) ?? (await this.run(this.model, trimmed));
    this.vectorsByText.set(trimmed, vector);
    return vector.slice();
  }

  async dispose(): Promise<void> {
    const { model } = this;
    // Cleared before the release is awaited, so a call that arrives meanwhile is refused.
    this.model = null;
    this.vectorsByText.clear();
    await model?.release();
  }

  private async run(model: OnnxModel, text: string): Promise<Float32Array> {
    const { inputIds, attentionMask } = this.tokenizer.encodeForClip(text);
    const feeds = model.inputNames.map((name) => {
      const data = BigInt64Array.from(MASK_INPUT.test(name) ? attentionMask : inputIds, BigInt);
      return [name, { data, dims: [1, CLIP_CONTEXT_LEN] }];
    });
    const output = await model.run(Object.fromEntries(feeds));

    // An export without pooling has one vector for each position; the end marker's stands for the text.
    const start = output.dims.length === 3 ? inputIds.indexOf(CLIP_EOT) * this.dim : 0;
    // For "a b" the end marker is at position 3, after the start marker and two words, so with a
    // dim of 512 the unpooled slice starts at 1536.
    return l2Normalize(output.data.subarray(start, start + this.dim));
  }
}
