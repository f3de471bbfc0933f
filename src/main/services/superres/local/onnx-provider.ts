import { openOwnPicture, type Raster, toRaster } from "@main/lib/raster";
import { logWarn } from "@main/services/logger";
import { loadOnCpu, loadOnDevice, type OnnxModel, type OnnxTensor } from "@main/services/onnx";
import { throwIfCancelled } from "@main/services/task";
import { SUPERRES_MAX_CANVAS_BYTES, SUPERRES_SCALES, SUPERRES_TILE } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import { fileNameOf } from "@shared/filename";
import type { InferenceDevice, SuperResDevice, SuperResMode, SuperResScale } from "@shared/types";
import { finishUpscale } from "../finish";
import type { SuperResProvider } from "../provider";
import { spreadColours } from "../spread-colours";
import { cutTile, padToGrid, pasteTile, tileCorners } from "./tiles";

/** A model of the Real-ESRGAN kind, run on this machine. It enlarges by one fixed factor, its native scale. */
export class RealEsrganOnnxProvider implements SuperResProvider {
  readonly id: string;
  readonly scales: SuperResScale[];
  readonly maxInputEdge: number;
  readonly minInputEdge = 0;
  device: InferenceDevice;
  private primary: OnnxModel | null = null;
  /** From the first failed run on, every tile goes to this model on the processor. */
  private fallback: Promise<OnnxModel> | null = null;

  constructor(
    private readonly modelPath: string,
    private readonly nativeScale: SuperResScale,
    deviceSetting: SuperResDevice,
  ) {
    this.id = `local-onnx:${fileNameOf(modelPath)}`;
    this.scales = SUPERRES_SCALES.filter((scale) => scale <= nativeScale);
    const edgeInBudget = Math.floor(Math.sqrt(SUPERRES_MAX_CANVAS_BYTES / (3 * nativeScale ** 2)));
    this.maxInputEdge = Math.max(SUPERRES_TILE, edgeInBudget - 2 * SUPERRES_TILE);
    this.device = deviceSetting === "cpu" ? "cpu" : "gpu";
  }

  get ready(): boolean {
    return this.primary !== null;
  }

  async init(): Promise<void> {
    if (!this.modelPath) throw new Error("未配置放大模型路径");
    const { model, device } = await loadOnDevice(this.modelPath, this.device, "superres");
    this.primary = model;
    this.device = device;
  }

  async process(
    buf: Buffer,
    scale: SuperResScale,
    mode: SuperResMode,
    onTileProgress?: (fraction: number) => void,
    shouldCancel?: () => boolean,
  ): Promise<Buffer> {
    const { primary, nativeScale } = this;
    if (!primary) throw new Error("放大模型未初始化");
    if (scale > nativeScale) throw new Error(`模型原生倍数为 ${nativeScale}×，不支持 ${scale}×`);

    const input = await toRaster(openOwnPicture(buf));
    const padded = await padToGrid(await spreadColours(input));
    const [width, height] = [input.width * nativeScale, input.height * nativeScale];
    const canvas: Raster = { data: new Uint8Array(width * height * 3), width, height, channels: 3 };

    const corners = tileCorners(input);
    for (const [index, corner] of corners.entries()) {
      throwIfCancelled(shouldCancel);
      await pasteTile(canvas, await this.runTile(primary, cutTile(padded, corner)), corner, nativeScale);
      onTileProgress?.((index + 1) / corners.length);
    }
    return finishUpscale(canvas, input, scale, mode);
  }

  async dispose(): Promise<void> {
    const models = [this.primary, this.fallback];
    this.primary = null;
    this.fallback = null;
    await Promise.allSettled(models.map(async (model) => (await model)?.release()));
  }

  /** A graphics card that took the model may still fail to run it, for want of memory as a rule. */
  private async runTile(primary: OnnxModel, tile: OnnxTensor): Promise<OnnxTensor<Float32Array>> {
    const feeds = { [primary.inputNames[0] ?? ""]: tile };
    try {
      return await ((await this.fallback) ?? primary).run(feeds);
    } catch (error) {
      this.fallback ??= this.switchToCpu(error);
      return (await this.fallback).run(feeds);
    }
  }

  private switchToCpu(failure: unknown): Promise<OnnxModel> {
    logWarn("MAIN", `[superres] GPU EP 运行失败（${errorMessage(failure).slice(0, 120)}），切换 CPU 继续`);
    this.device = "cpu";
    return loadOnCpu(this.modelPath);
  }
}
