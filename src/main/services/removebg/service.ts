/*
 * Turns a picture and its mask into a finished cut-out or a quick preview, and runs the model only
 * when no fitting mask is cached. Final results are composed at full size, refused when empty, and
 * encoded with the source's density. Previews go through a shrunken copy that is kept between
 * calls. Installing a model saves its path in the settings and reloads, which also starts a new
 * mask log.
 */
import { withDensityOf } from "@main/lib/density";
import { type Raster, toRaster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import { logInfo } from "@main/services/logger";
import { type DownloadProgress, downloadModelFile, tryOutModel } from "@main/services/model-download";
import { ModelHolder } from "@main/services/onnx";
import { settingsService } from "@main/services/settings";
import { REMOVEBG_BUILTIN_MODELS, REMOVEBG_MODEL_MAX_BYTES } from "@shared/constants";
import { AppError } from "@shared/errors";
import type { DownloadedModel } from "@shared/ipc";
import type { PixelSize, RemoveBgCapability, RemoveBgTune } from "@shared/types";
import { cutOut, cutoutFormat, isAnythingLeft, type Masked, onBackground } from "./compose";
import { builtinModelPath, loadSelectedModel, unavailable } from "./load";
import { readMaskCache } from "./mask-cache";
import { MaskLog } from "./mask-log";
import { U2NetOnnxProvider } from "./onnx-provider";
import { PreviewSource } from "./preview-source";

/** Takes a mask that had to be inferred. */
type OnCacheMiss = (mask: Raster) => void;

/** Cuts pictures out of their background, and composes them anew from a kept mask without the model. */
export class RemoveBgService extends ModelHolder<U2NetOnnxProvider, RemoveBgCapability> {
  private readonly previewSource = new PreviewSource();
  private maskLog = new MaskLog();

  constructor() {
    super(loadSelectedModel, unavailable("未初始化"));
  }

  override reload(): Promise<RemoveBgCapability> {
    this.maskLog = new MaskLog();
    return super.reload();
  }

  /** The encoded cut-out of the upright picture. */
  async processBuffer(
    source: Buffer,
    tune: RemoveBgTune,
    maskCachePath?: string,
    onCacheMiss?: OnCacheMiss,
  ): Promise<{ bytes: Buffer } & PixelSize> {
    // The turn comes before the cache is read, because masks have the upright size: a 120 × 80
    // photo with orientation 6 needs a mask of 80 × 120.
    const picture = await decodeUpright(source);
    // An inferred mask is not written to the cache here. The caller receives it through
    // onCacheMiss and has to store it if later calls are to find it.
    const mask = (await readMaskCache(maskCachePath, picture)) ?? (await this.infer(picture, onCacheMiss));
    return {
      bytes: await this.encode(source, { picture, mask }, tune),
      width: picture.width,
      height: picture.height,
    };
  }

  /** A data URL. The feather shrinks with the picture, so that the preview looks like the result. */
  async retunePreview(
    source: Buffer,
    maskCachePath: string,
    tune: RemoveBgTune,
    maxEdge = 1080,
    onCacheMiss?: OnCacheMiss,
  ): Promise<string> {
    // Inference gets the full-size picture, so that onCacheMiss receives a mask in the size the
    // cache is later read for.
    const shrunk = await this.previewSource.shrink(source, maskCachePath, maxEdge, async () =>
      this.infer(await decodeUpright(source), onCacheMiss),
    );
    // A picture of 4320 pixels previewed at 1080 has a scale of 0.25, so a feather of 4 becomes 1.
    const featherPx = tune.featherPx * shrunk.scale;
    // There is no check for an empty result here, so a cutoff that is too high shows as an empty
    // preview while the user is still adjusting it.
    const preview = onBackground(await cutOut(shrunk, { ...tune, featherPx }, this.maskLog), tune);
    const isJpg = cutoutFormat(tune) === "jpg";
    // It is looked at once and never stored: the quickest packing will do.
    const bytes = await (isJpg ? preview : preview.png({ compressionLevel: 1 })).toBuffer();
    return `data:${isJpg ? "image/jpeg" : "image/png"};base64,${bytes.toString("base64")}`;
  }

  /** Installs a built-in model, the first one for an unknown id, and switches to it. */
  async downloadModel(modelId?: string, onProgress?: DownloadProgress): Promise<DownloadedModel> {
    const model = REMOVEBG_BUILTIN_MODELS.find(({ id }) => id === modelId) ?? REMOVEBG_BUILTIN_MODELS[0];
    const path = builtinModelPath(model);
    const { sizeBytes } = await downloadModelFile({
      url: model.url,
      destPath: path,
      maxBytes: REMOVEBG_MODEL_MAX_BYTES,
      sha256: model.sha256,
      onProgress,
      // The definition is passed along because the temporary path need not tell the model's family
      // or input size.
      test: (tempPath) =>
        tryOutModel(
          new U2NetOnnxProvider(tempPath, model),
          `[removebg] 模型加载验证失败 model=${model.id} path=${path}`,
        ),
    });

    // The setting has to change before the reload, which loads whatever model is selected there.
    settingsService.update({ removebgModelPath: path });
    await this.reload();
    logInfo("MAIN", `[removebg] 模型安装完成: ${path} (${sizeBytes} 字节)`);
    return { path, sizeBytes };
  }

  private async infer(picture: Raster, onCacheMiss?: OnCacheMiss): Promise<Raster> {
    const mask = await this.use(
      (provider) => provider.infer(picture),
      ({ reason }) => reason || "抠图组件不可用，请到「设置 → 智能功能 → 一键抠图」检查",
    );
    // Reached only after the model has succeeded; a failed inference throws before it and hands
    // over no mask.
    onCacheMiss?.(mask);
    return mask;
  }

  private async encode(source: Buffer, masked: Masked, tune: RemoveBgTune): Promise<Buffer> {
    const cutout = await cutOut(masked, tune, this.maskLog);
    // Checked before the background is added, since a solid colour would make an empty cut-out
    // look filled.
    if (!(await isAnythingLeft(cutout))) throw new AppError("E_NO_RESULT", nothingLeftMessage(tune));
    return withDensityOf(source, await onBackground(cutout, tune).toBuffer());
  }
}

/**
 * The advice to lower the cutoff appears only above 0, where there is still something to lower.
 */
function nothingLeftMessage({ alphaCutoff }: RemoveBgTune): string {
  return `没有识别到主体，去背景后整张图是空的${alphaCutoff > 0 ? "，可调低阈值后重试" : ""}`;
}

function decodeUpright(source: Buffer): Promise<Raster> {
  return toRaster(sharp(source).autoOrient());
}

export const removeBgService = new RemoveBgService();
