/*
 * Opens the image or text tower of a tier from files on disk and returns it ready for use. The
 * caller owns the tower and has to dispose of it. A model that does not load rejects here, not at
 * the first picture or text.
 */
import type { EmbeddingModelSpec } from "@shared/constants";
import type { TokenizerFiles } from "../model-files";
import { ClipOnnxProvider } from "./image-tower";
import { ClipTextOnnxProvider } from "./text-tower";
import { ClipBpeTokenizer } from "./tokenizer";

export async function openImageTower(tier: EmbeddingModelSpec, modelPath: string): Promise<ClipOnnxProvider> {
  const tower = new ClipOnnxProvider(modelPath, { id: tier.id, dim: tier.dim, inputSize: tier.inputSize });
  await tower.init();
  return tower;
}

export async function openTextTower(
  tier: EmbeddingModelSpec,
  modelPath: string,
  { vocabPath, mergesPath }: TokenizerFiles,
): Promise<ClipTextOnnxProvider> {
  // The tokenizer comes first, so unreadable files fail before the model is loaded.
  const tokenizer = await ClipBpeTokenizer.load(vocabPath, mergesPath);
  const tower = new ClipTextOnnxProvider(modelPath, tokenizer, { id: `${tier.id}-text`, dim: tier.dim });
  await tower.init();
  return tower;
}
