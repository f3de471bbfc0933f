/** Builds the model that the settings choose. A load never throws: its capability says what went wrong. */
import type { WorkingCopy } from "@main/lib/working-copy";
import { hashService } from "@main/services/hash";
import { logInfo, logWarn } from "@main/services/logger";
import { unusableFile } from "@main/services/onnx";
import { settingsService } from "@main/services/settings";
import {
  DEFAULT_EMBEDDING_MODEL_ID,
  EMBEDDING,
  type EmbeddingModelSpec,
  getEmbeddingModelSpec,
} from "@shared/constants";
import { errorMessage } from "@shared/errors";
import type { AppSettings, EmbeddingCapability } from "@shared/types";
import { CloudApiProvider } from "./cloud/cloud-provider";
import { assertCloudProvider } from "./cloud/vendors";
import { openImageTower, openTextTower } from "./local/open-towers";
import { INPUT_REVISION } from "./local/preprocess";
import { findDownloaded, findTokenizerFiles, findVisionFile } from "./model-files";
import { normalizeImageContent } from "./normalize-content";
import type { EmbeddingProvider, TextEmbedder } from "./provider";
import { selectedSpecVersion, selectedTierId, usesLocalProvider } from "./selection";
import { checkModelIdentity, type VectorSpace } from "./spec-version";

export interface LoadedModel {
  kind: "local" | "cloud";
  provider: EmbeddingProvider;
  textEmbedder: TextEmbedder | null;
  /** Of this model, whatever the settings have come to say since. */
  space: VectorSpace;
  /**
   * Takes the picture as the app holds it. The local tower prepares its own input, while the cloud
   * variant normalizes the content first.
   */
  embed(picture: WorkingCopy): Promise<Float32Array>;
}

interface LoadOutcome {
  model: LoadedModel | null;
  capability: EmbeddingCapability;
}

const CLOUD_TEXT_LANGUAGES = ["zh", "en"];

/**
 * Picks the loader by the settings and turns whatever it throws into an outcome without a model.
 * `keptInputSize` is the size reported in that case, since a failed load hands back none of its
 * own.
 */
export async function loadSelectedModel(keptInputSize: number): Promise<LoadOutcome> {
  // Stands in until the settings have been read, so that the catch has an id to report even if
  // that read fails.
  let modelId = DEFAULT_EMBEDDING_MODEL_ID;
  try {
    const settings = settingsService.getAll();
    modelId = selectedTierId(settings);
    const outcome = await (usesLocalProvider(settings) ? initLocal(settings) : initCloud(settings));
    // Inside the try, so an error from this check also ends as an unavailable model.
    if (outcome.model) checkModelIdentity(outcome.model.space, outcome.model.kind);
    return outcome;
  } catch (error) {
    return withoutModel(unavailable(`模型加载失败：${errorMessage(error)}`, modelId, keptInputSize));
  }
}

export function unavailable(reason: string, modelId: string, inputSize: number): EmbeddingCapability {
  return {
    available: false,
    dim: EMBEDDING.dim,
    modelId,
    textAvailable: false,
    textLanguages: [],
    inputSize,
    reason,
  };
}

async function initLocal(settings: AppSettings): Promise<LoadOutcome> {
  const tier = getEmbeddingModelSpec(settings.embeddingModelId);
  const visionPath = findVisionFile(tier, settings.embeddingModelPath);
  // A model that is not downloaded is an ordinary state: it gets its own reason and does not go
  // through the catch as a failed load.
  if (!visionPath)
    return withoutModel(unavailable(`模型文件未下载（${tier.label}）`, tier.id, tier.inputSize));

  // The file's digest and the input revision, so at present a digest followed by ":2". Another
  // file and another way of preparing pictures both change the vectors, so both must change the
  // identity.
  const modelIdentity = `${await hashService.sha256(visionPath)}:${INPUT_REVISION}`;
  const space = { specVersion: selectedSpecVersion(settings), modelIdentity };
  const provider = await openImageTower(tier, visionPath).catch(unusableFile("识别组件"));
  const textEmbedder = await initLocalText(tier);
  const textState = textEmbedder ? "on" : "off";
  logInfo("MAIN", `[embedding] 本地模型加载成功：${tier.id}（dim=${provider.dim}，文本塔=${textState}）`);
  return withModel(
    { kind: "local", provider, textEmbedder, space, embed: (picture) => provider.embedImage(picture) },
    tier.textLanguages,
    tier.inputSize,
  );
}

/** Images work without a text tower, so its failure fails nothing else. */
async function initLocalText(tier: EmbeddingModelSpec): Promise<TextEmbedder | null> {
  const textPath = findDownloaded(tier.text);
  const tokenizerFiles = findTokenizerFiles(tier);
  // Text needs the model and the tokenizer files together. With either absent it is simply off,
  // and nothing is logged as a failure.
  if (!textPath || !tokenizerFiles) return null;
  try {
    return await openTextTower(tier, textPath, tokenizerFiles);
  } catch (error) {
    logWarn("MAIN", `[embedding] 文本塔加载失败，零样本打标不可用：${errorMessage(error)}`);
    return null;
  }
}

async function initCloud(settings: AppSettings): Promise<LoadOutcome> {
  const vendorId = settings.embeddingProvider;
  // Must come before the lookup below, because it narrows the setting to a cloud vendor, which is
  // the key of the configs.
  assertCloudProvider(vendorId);
  const { apiKey = "", apiSecret, apiEndpoint, modelName } = settings.embeddingCloudConfigs[vendorId] ?? {};
  const provider = new CloudApiProvider({
    provider: vendorId,
    apiKey,
    apiSecret,
    endpoint: apiEndpoint,
    modelName,
  });
  await provider.init();

  logInfo("MAIN", `[embedding] 云端模型加载成功：${provider.id}（dim=${provider.dim}）`);
  const textEmbedder = provider.supportsText ? provider : null;
  // There is no file to hash here, so the identity is what the provider itself gives.
  const space = { specVersion: selectedSpecVersion(settings), modelIdentity: provider.modelIdentity };
  const embed = async (picture: WorkingCopy) => provider.embedImage(await normalizeImageContent(picture));
  return withModel(
    { kind: "cloud", provider, textEmbedder, space, embed },
    CLOUD_TEXT_LANGUAGES,
    EMBEDDING.inputSize,
  );
}

/**
 * Builds the capability from the loaded model, so the two cannot disagree. Languages are listed
 * only when there is a text embedder, and as a copy, so that changing a capability leaves the
 * shared list alone.
 */
function withModel(model: LoadedModel, textLanguages: readonly string[], inputSize: number): LoadOutcome {
  const textAvailable = model.textEmbedder !== null;
  const capability = {
    available: true,
    dim: model.provider.dim,
    modelId: model.provider.id,
    textAvailable,
    textLanguages: textAvailable ? [...textLanguages] : [],
    inputSize,
  };
  return { model, capability };
}

/**
 * Both the missing file and the failed load end here, so the reason shown to the user also stands
 * in the log.
 */
function withoutModel(capability: EmbeddingCapability): LoadOutcome {
  logWarn("MAIN", `[embedding] ${capability.reason}`);
  return { model: null, capability };
}
