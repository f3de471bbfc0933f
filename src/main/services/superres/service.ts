import { withDensityOf } from "@main/lib/density";
import { logInfo } from "@main/services/logger";
import { type DownloadProgress, downloadModelFile, tryOutModel } from "@main/services/model-download";
import { ModelHolder } from "@main/services/onnx";
import { settingsService } from "@main/services/settings";
import { throwIfCancelled } from "@main/services/task";
import { SUPERRES_BUILTIN_MODELS, SUPERRES_MODEL_MAX_BYTES } from "@shared/constants";
import type { DownloadedModel } from "@shared/ipc";
import type { SuperResCapability, SuperResMode, SuperResScale } from "@shared/types";
import { prepareInput } from "./input-limits";
import { builtinModelPath, loadSelectedProvider, unavailable } from "./load";
import { RealEsrganOnnxProvider } from "./local/onnx-provider";
import type { SuperResProvider } from "./provider";

/** The one road to an upscaled picture, by a local model or a cloud service. */
export class SuperResService extends ModelHolder<SuperResProvider, SuperResCapability> {
  constructor() {
    super(loadSelectedProvider, unavailable("未初始化"));
  }

  /**
   * Answers a PNG. An input outside the provider's limits is resized first, so the result is not always
   * `scale` times its size. Open the result with `openOwnPicture`: it can exceed the decoder's pixel limit.
   */
  processBuffer(
    buf: Buffer,
    scale: SuperResScale,
    mode: SuperResMode,
    onTileProgress?: (fraction: number) => void,
    shouldCancel?: () => boolean,
  ): Promise<{ buf: Buffer; downscaled: boolean }> {
    return this.use(
      async (provider) => {
        throwIfCancelled(shouldCancel);
        if (!provider.scales.includes(scale)) {
          throw new Error(`当前模型不支持 ${scale}×（支持：${provider.scales.join("/")}）`);
        }
        const input = await prepareInput(buf, provider, scale);
        const upscaled = await provider.process(input.buf, scale, mode, onTileProgress, shouldCancel);
        return { ...input, buf: await withDensityOf(buf, upscaled) };
      },
      ({ reason }) => reason || "放大模型不可用",
    );
  }

  /** Installs a built-in model, the first one for an unknown id, and switches to it. */
  async downloadModel(modelId?: string, onProgress?: DownloadProgress): Promise<DownloadedModel> {
    const model = SUPERRES_BUILTIN_MODELS.find(({ id }) => id === modelId) ?? SUPERRES_BUILTIN_MODELS[0];
    const path = builtinModelPath(model);
    const { sizeBytes } = await downloadModelFile({
      url: model.url,
      destPath: path,
      maxBytes: SUPERRES_MODEL_MAX_BYTES,
      sha256: model.sha256,
      onProgress,
      test: (tempPath) =>
        tryOutModel(
          new RealEsrganOnnxProvider(tempPath, model.nativeScale, "cpu"),
          `[superres] 模型加载验证失败 path=${path}`,
        ),
    });

    settingsService.update({ superresProvider: "local-onnx", superresModelPath: path });
    await this.reload();
    logInfo("MAIN", `[superres] 模型安装完成: ${path} (${sizeBytes} 字节)`);
    return { path, sizeBytes };
  }
}

export const superResService = new SuperResService();
