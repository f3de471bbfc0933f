import { readFile } from "node:fs/promises";
import { logInfo } from "@main/services/logger";
import type { DownloadProgress } from "@main/services/model-download";
import { settingsService } from "@main/services/settings";
import { DEFAULT_EMBEDDING_MODEL_ID, EMBEDDING, getEmbeddingModelSpec } from "@shared/constants";
import type { DownloadedModel } from "@shared/ipc";
import type { EmbeddingCapability, EmbeddingModelStatus } from "@shared/types";
import { installAsset, installVisionFrom } from "./install";
import { type LoadedModel, loadSelectedModel, unavailable } from "./load";
import { type AssetKind, findVisionFile, listTiers, modelsDir } from "./model-files";
import { normalizeImageContent } from "./normalize-content";
import { LOCAL_PROVIDER, selectedSpecVersion } from "./selection";
import { forgetOtherSpecVersion } from "./spec-version";

export interface VersionedVectors {
  vectors: Float32Array[];
  /** Of the model that made them. */
  specVersion: string;
}

/** The one road from an image file or a text to a vector. Callers ask `getCapability` first. */
export class EmbeddingService {
  private model: LoadedModel | null = null;
  private capability = unavailable("未初始化", DEFAULT_EMBEDDING_MODEL_ID, EMBEDDING.inputSize);
  /** Loads and releases take turns: this is the end of the last one asked for. */
  private lastChange: Promise<unknown> = Promise.resolve();
  private readonly runningLocally = new Set<Promise<unknown>>();

  getCapability(): EmbeddingCapability {
    return this.capability;
  }

  getSpecVersion(): string {
    return selectedSpecVersion(settingsService.getAll());
  }

  modelsDir(): string {
    return modelsDir();
  }

  listModels(): EmbeddingModelStatus[] {
    return listTiers(settingsService.getAll());
  }

  async init(): Promise<void> {
    await this.reload();
  }

  /** A load reads the settings when its turn has come, so the last one loads the newest. */
  reload(): Promise<EmbeddingCapability> {
    return this.inTurn(async () => {
      await this.releaseModel();
      const { model, capability } = await loadSelectedModel(this.capability.inputSize);
      this.model = model;
      this.capability = capability;
      return capability;
    });
  }

  dispose(): Promise<void> {
    return this.inTurn(() => this.releaseModel());
  }

  embedFile(path: string): Promise<Float32Array> {
    return this.withImageModel(async ({ provider }) => provider.embedImage(await readNormalized(path)));
  }

  /** One bad file fails the whole call. */
  async embedFiles(paths: readonly string[]): Promise<Float32Array[]> {
    return (await this.embedFilesWithVersion(paths)).vectors;
  }

  /** For long work, during which the user may choose another model. */
  embedFilesWithVersion(paths: readonly string[]): Promise<VersionedVectors> {
    return this.withImageModel(async ({ provider, specVersion }) => {
      const images = await Promise.all(paths.map(readNormalized));
      const vectors =
        provider.embedImages?.(images) ?? Promise.all(images.map((image) => provider.embedImage(image)));
      return { vectors: await vectors, specVersion };
    });
  }

  embedText(text: string): Promise<Float32Array> {
    return this.withModel((model) => {
      if (!model?.textEmbedder) {
        throw new Error("文本塔不可用（请在设置中下载文本模型，或切换到支持文本的云端多模态嵌入）");
      }
      return model.textEmbedder.embedText(text);
    });
  }

  /** The file takes effect at the next load. */
  downloadAsset(modelId: string, kind: AssetKind, onProgress?: DownloadProgress): Promise<DownloadedModel> {
    return installAsset(getEmbeddingModelSpec(modelId), kind, onProgress);
  }

  /** Downloads the default tier's vision file, from the catalogue's address or another, and switches to it. */
  async downloadModel(url = "", onProgress?: DownloadProgress): Promise<DownloadedModel> {
    const tier = getEmbeddingModelSpec(DEFAULT_EMBEDDING_MODEL_ID);
    const installed = await installVisionFrom(url, tier, onProgress);
    settingsService.update({ embeddingProvider: LOCAL_PROVIDER, embeddingModelId: tier.id });
    await this.reload();
    logInfo("MAIN", `[embedding] 模型安装完成: ${installed.path} (${installed.sizeBytes} 字节)`);
    return installed;
  }

  /** A tier whose file does not load is selected all the same; the capability tells why it is unavailable. */
  async selectModel(modelId: string): Promise<EmbeddingCapability> {
    const tier = getEmbeddingModelSpec(modelId);
    if (!findVisionFile(tier)) throw new Error(`该档位视觉模型尚未下载：${tier.label}`);
    settingsService.update({
      embeddingProvider: LOCAL_PROVIDER,
      embeddingModelId: tier.id,
      embeddingModelPath: "",
    });
    return this.reload();
  }

  private inTurn<T>(change: () => Promise<T>): Promise<T> {
    const outcome = this.lastChange.then(change);
    this.lastChange = outcome.catch(() => {});
    return outcome;
  }

  private async releaseModel(): Promise<void> {
    const { model } = this;
    this.model = null;
    await Promise.allSettled(this.runningLocally);
    await Promise.allSettled([model?.provider.dispose(), model?.textEmbedder?.dispose?.()]);
  }

  private withImageModel<T>(embed: (model: LoadedModel) => Promise<T>): Promise<T> {
    return this.withModel((model) => {
      if (!model) throw new Error(this.capability.reason ?? "嵌入模型不可用");
      // The caller may store these vectors, whether or not anybody has noticed that the library is stale.
      forgetOtherSpecVersion(model.specVersion);
      return embed(model);
    });
  }

  /** Waits for loads: failing at once would let a running task turn image after image "pending". */
  private async withModel<T>(embed: (model: LoadedModel | null) => Promise<T>): Promise<T> {
    const { lastChange } = this;
    await lastChange;
    if (lastChange !== this.lastChange) return this.withModel(embed);

    const embedding = embed(this.model);
    // A cloud request holds nothing that a release takes away, and a slow one must not hold up a save.
    if (this.model?.kind === "local") this.runningLocally.add(embedding);
    return embedding.finally(() => this.runningLocally.delete(embedding));
  }
}

async function readNormalized(path: string): Promise<Buffer> {
  return normalizeImageContent(await readFile(path));
}

export const embeddingService = new EmbeddingService();
