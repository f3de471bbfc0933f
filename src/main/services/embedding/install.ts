/** Downloads of the local tiers' files. Each is tried out before it takes the place of the old one. */
import { join } from "node:path";
import { logInfo, logWarn } from "@main/services/logger";
import { type DownloadProgress, downloadModelFile } from "@main/services/model-download";
import { CLIP_MODEL_MAX_BYTES, type EmbeddingModelSpec } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import type { DownloadedModel } from "@shared/ipc";
import { openImageTower, openTextTower } from "./local/open-towers";
import { CLIP_SOT, START_MARKER } from "./local/tokenizer";
import { readMerges, readVocabulary } from "./local/tokenizer-files";
import { type AssetKind, findTokenizerFiles, modelsDir } from "./model-files";

/**
 * A floor that catches a cut-off or wrong file, not an exact count: 999 merges are refused and
 * 1000 pass.
 */
const MIN_MERGES = 1000;

/**
 * Hands the download the size limit and digest of the tier's file, with a trial of the temporary
 * file. A failed trial rejects with a message for the user, while its real cause goes only to the
 * log.
 */
export async function installAsset(
  tier: EmbeddingModelSpec,
  kind: AssetKind,
  onProgress?: DownloadProgress,
): Promise<DownloadedModel> {
  const { file, url, maxBytes, sha256, tryOut } = assetOf(tier, kind);
  const path = join(modelsDir(), file);
  const test = (tempPath: string) =>
    tryOut(tempPath, tier).catch((error) => {
      logWarn("MAIN", `[embedding] 模型文件验证失败 ${file}: ${errorMessage(error)}`);
      throw new Error("下载的文件无法使用（可能不完整），请重新下载");
    });

  const { sizeBytes } = await downloadModelFile({ url, destPath: path, maxBytes, sha256, onProgress, test });
  logInfo("MAIN", `[embedding] 模型文件安装完成: ${path} (${sizeBytes} 字节)`);
  return { path, sizeBytes };
}

/** The address may be the user's own, so there is no digest to expect. */
export async function installVisionFrom(
  url: string,
  tier: EmbeddingModelSpec,
  onProgress?: DownloadProgress,
): Promise<DownloadedModel> {
  // The file gets the tier's own name, whatever the address calls it, so a custom model and the
  // standard one share one place.
  const path = join(modelsDir(), tier.vision.file);
  const test = (tempPath: string) =>
    tryVision(tempPath, tier).catch((error) => {
      logWarn("MAIN", `[embedding] 模型文件验证失败 ${tier.vision.file}: ${errorMessage(error)}`);
      throw new Error("下载的模型无法加载（可能不完整或需要外部权重文件），请重新下载或换一个地址");
    });

  const maxBytes = CLIP_MODEL_MAX_BYTES;
  const { sizeBytes } = await downloadModelFile({ url, destPath: path, maxBytes, onProgress, test });
  return { path, sizeBytes };
}

/**
 * Pairs the download data of a file with the trial that suits it. Whatever is not vision, text or
 * vocab is taken as the merges.
 */
function assetOf(tier: EmbeddingModelSpec, kind: AssetKind) {
  switch (kind) {
    case "vision":
      return { ...tier.vision, tryOut: tryVision };
    case "text":
      return { ...tier.text, tryOut: tryText };
    case "vocab":
      return { ...tier.tokenizer.vocab, tryOut: tryVocabulary };
    default:
      return { ...tier.tokenizer.merges, tryOut: tryMerges };
  }
}

async function tryVision(path: string, tier: EmbeddingModelSpec): Promise<void> {
  const tower = await openImageTower(tier, path);
  await tower.dispose();
}

async function tryText(path: string, tier: EmbeddingModelSpec): Promise<void> {
  const tokenizerFiles = findTokenizerFiles(tier);
  // The tower cannot be tried without a tokenizer, so until those files are found the download
  // passes untested.
  if (!tokenizerFiles) return;

  const tower = await openTextTower(tier, path, tokenizerFiles);
  try {
    // Loading alone does not show that the model runs with this tokenizer, so one sentence goes
    // all the way through.
    await tower.embedText("a photo of a product");
  } finally {
    await tower.dispose();
  }
}

async function tryVocabulary(path: string): Promise<void> {
  const vocabulary = await readVocabulary(path);
  // A vocabulary of another model parses just as well but would give wrong ids; the id of the
  // start marker tells them apart.
  if (vocabulary.get(START_MARKER) !== CLIP_SOT) throw new Error("vocab.json 不是有效的 CLIP 词表");
}

async function tryMerges(path: string): Promise<void> {
  const merges = await readMerges(path);
  if (merges.length < MIN_MERGES) throw new Error("merges.txt 不是有效的 BPE 合并表");
}
