import { drawSvg } from "@main/lib/sharp";
import { makeWorkingCopy, type WorkingCopy } from "@main/lib/working-copy";
import { logInfo, logWarn } from "@main/services/logger";
import type { DownloadProgress } from "@main/services/model-download";
import { settingsService } from "@main/services/settings";
import { DEFAULT_EMBEDDING_MODEL_ID, EMBEDDING, getEmbeddingModelSpec } from "@shared/constants";
import type { DownloadedModel } from "@shared/ipc";
import type { EmbeddingCapability, EmbeddingModelStatus } from "@shared/types";
import { installAsset, installVisionFrom } from "./install";
import { type LoadedModel, loadSelectedModel, unavailable } from "./load";
import { type AssetKind, findVisionFile, listTiers, modelsDir } from "./model-files";
import { ReleasedError } from "./provider";
import { forgetRebuildProgress, readRebuildProgress } from "./rebuild-progress";
import { LOCAL_PROVIDER, selectedSpecVersion, usesLocalProvider } from "./selection";
import { admitVectorsOf, type VectorSpace } from "./spec-version";

const TEST_PICTURE = `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256">
  <rect width="256" height="256" fill="#fff"/><circle cx="128" cy="128" r="112" fill="#c81e1e"/></svg>`;

/** With the space of the model that made them. */
export interface VersionedVectors extends VectorSpace {
  vectors: Float32Array[];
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

  /** Of the model that is loaded once all loads that have been asked for have ended; null without one. */
  loadedSpace(): Promise<VectorSpace | null> {
    return this.withModel(async (model) => model?.space ?? null);
  }

  usesCloud(): boolean {
    return !usesLocalProvider(settingsService.getAll());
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
    return this.withImageModel(async ({ embed }) => embed(await makeWorkingCopy(path)));
  }

  /** `embedFile` for a caller that has decoded the picture already. */
  embedWorkingCopy(picture: WorkingCopy): Promise<Float32Array> {
    return this.withImageModel(({ embed }) => embed(picture));
  }

  /** One bad file fails the whole call. */
  async embedFiles(paths: readonly string[]): Promise<Float32Array[]> {
    return (await this.embedFilesWithVersion(paths)).vectors;
  }

  /** For long work, during which the user may choose another model. */
  embedFilesWithVersion(paths: readonly string[]): Promise<VersionedVectors> {
    return this.withImageModel(async ({ embed, space }) => {
      // All are decoded first, so that a cloud is not paid for the neighbours of a bad file.
      const pictures = await Promise.all(paths.map((path) => makeWorkingCopy(path)));
      return { vectors: await Promise.all(pictures.map(embed)), ...space };
    });
  }

  /** After a failed embedding, tells a bad picture from a bad model, such as a cloud with a wrong key. */
  async assertModelWorks(): Promise<void> {
    const picture = await makeWorkingCopy(await drawSvg(TEST_PICTURE).png().toBuffer());
    const { length } = await this.embedWorkingCopy(picture);
    if (length !== EMBEDDING.dim) {
      logWarn("MAIN", `[embedding] 模型返回 ${length} 维向量，图库需要 ${EMBEDDING.dim} 维`);
      throw new Error("这个识别组件与图库不兼容，请到「设置 → 智能功能」换一个");
    }
  }

  embedText(text: string): Promise<Float32Array> {
    return this.withModel((model) => {
      if (!model?.textEmbedder) {
        throw new Error("当前识别组件看不懂文字，请到「设置 → 智能功能」下载「一句话打标」组件");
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
    if (!findVisionFile(tier)) throw new Error(`该档位的识别组件尚未下载：${tier.label}`);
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
      if (!model) throw new Error(this.capability.reason ?? "识别组件不可用");
      // The caller may store these vectors, whether or not anybody has noticed that the library is stale.
      admitVectorsOf(model.space);
      if (!readRebuildProgress(model.space)) forgetRebuildProgress();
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
    return embedding
      .finally(() => this.runningLocally.delete(embedding))
      .catch((error) => {
        if (error instanceof ReleasedError) return this.withModel(embed);
        throw error;
      });
  }
}

export const embeddingService = new EmbeddingService();
