/*
 * Runs a background-removal network on the CPU and returns its mask in the size of the picture
 * given. The model has to be loaded by init before infer can run, and dispose puts the provider
 * back into the unloaded state. On the way in, the picture is flattened, stretched to the model's
 * square and normalised into colour planes. On the way out, the tensor's shape is checked, its
 * values become bytes, and margin and stretching are undone. The config chosen in the constructor
 * governs both directions.
 */
import { chooseGround, STRONG_CONTRAST } from "@main/lib/ground";
import { openRaster, type Raster, toRaster } from "@main/lib/raster";
import { forEachStretch } from "@main/lib/time-slice";
import { logInfo } from "@main/services/logger";
import { loadOnCpu, type OnnxModel, type OnnxTensor } from "@main/services/onnx";
import { fileNameOf } from "@shared/filename";
import type { Region } from "sharp";
import { type ModelConfig, type RemoveBgModelDef, resolveModelConfig } from "./model-config";
import { sampleInk } from "./own-alpha";

/** Of the input's side. A model takes what touches the edge for background, and designs are trimmed to their ink. */
const DESIGN_MARGIN = 0.1;

/** A model of the U²-Net or the RMBG kind, which tells a picture's subject from its background. */
export class U2NetOnnxProvider {
  readonly id: string;
  readonly device = "cpu";
  private readonly config: ModelConfig;
  private model: OnnxModel | null = null;
  private outputName = "";

  constructor(
    private readonly modelPath: string,
    definition?: RemoveBgModelDef,
  ) {
    this.id = `local-onnx:${fileNameOf(modelPath)}`;
    this.config = resolveModelConfig(modelPath, definition);
  }

  async init(): Promise<void> {
    if (!this.modelPath) throw new Error("未配置去背景模型路径");
    this.model = await loadOnCpu(this.modelPath);
    const { inputNames, outputNames } = this.model;
    const { protocol, outputCandidates } = this.config;
    // The model's own order of outputs decides, not that of the candidates. With outputs d1 and d0
    // for U²-Net, d1 is no candidate and d0 is taken. If none matches, the first output is used.
    this.outputName = outputNames.find((name) => outputCandidates.includes(name)) ?? outputNames[0] ?? "";
    logInfo(
      "MAIN",
      `[removebg] 协议=${protocol} 输入=${inputNames[0]} 候选输出=${this.outputName}（全部: ${outputNames.join(", ")}）`,
    );
  }

  /** A mask of the upright picture's size, from 0 for the background to 255 for the subject. */
  async infer(picture: Raster): Promise<Raster> {
    const { model, config, outputName } = this;
    if (!model) throw new Error("去背景模型未初始化");

    const side = config.inputSize;
    // Only a picture with enough clear pixels gets a margin. At an input side of 320 it is 32,
    // which leaves 256 for the picture; at 1024 it is 102, which leaves 820.
    const margin = sampleInk(picture) ? Math.round(side * DESIGN_MARGIN) : 0;
    const inner = { left: margin, top: margin, width: side - 2 * margin, height: side - 2 * margin };
    const input = await toInput(await placeOnGround(picture, inner), config);
    const output = (await model.fetch({ [model.inputNames[0] ?? ""]: input }, [outputName]))[outputName];
    if (!output) throw new Error(`模型输出缺失：${outputName}`);
    assertOnePlane(output.dims, side, outputName);

    const mask = openRaster({
      width: side,
      height: side,
      channels: 1,
      data: await toMaskBytes(output.data, config),
    });
    // The margin has to be cut off before the resize, or the mask would be shifted against the
    // picture. Stretching each side on its own undoes the squeeze into the square.
    return toRaster(mask.extract(inner).resize(picture.width, picture.height, { fit: "fill" }));
  }

  async dispose(): Promise<void> {
    const { model } = this;
    // Cleared before the release is awaited, so that an infer started meanwhile fails with a clear
    // message and does not reach a model that is going away.
    this.model = null;
    await model?.release();
  }
}

/** The picture stretched into the region, which leaves the same margin on every side. */
async function placeOnGround(picture: Raster, { left: margin, width, height }: Region): Promise<Raster> {
  const background = await chooseGround(picture, STRONG_CONTRAST);
  return toRaster(
    openRaster(picture)
      .flatten({ background })
      .resize(width, height, { fit: "fill" })
      .extend({ left: margin, top: margin, right: margin, bottom: margin, background }),
  );
}

async function toInput({ data }: Raster, { inputSize, mean, std }: ModelConfig): Promise<OnnxTensor> {
  const area = inputSize ** 2;
  // The planes lie one after another, while the raster mixes its channels: the green of pixel i is
  // read from i * 3 + 1 and written to area + i.
  const planes = new Float32Array(3 * area);
  const tables = ([0, 1, 2] as const).map((channel) =>
    Float32Array.from({ length: 256 }, (_, byte) => (byte / 255 - mean[channel]) / std[channel]),
  );
  // One loop for all planes: three in a row would each fit into a time slice, and never yield.
  await forEachStretch(area, (start, end) => {
    for (const [channel, valueOfByte] of tables.entries()) {
      for (let index = start; index < end; index++) {
        planes[channel * area + index] = valueOfByte[data[index * 3 + channel] ?? 0] ?? 0;
      }
    }
  });
  return { data: planes, dims: [1, 3, inputSize, inputSize] };
}

function assertOnePlane(dims: readonly number[], side: number, outputName: string): void {
  const actual = JSON.stringify(dims);
  if (dims.length !== 4) throw new Error(`模型输出 ${outputName} 维数异常：${actual}`);
  // With a single channel both layouts hold the values in the same order, so either can be read as
  // one plane.
  if ([`1,${side},${side}`, `${side},${side},1`].includes(dims.slice(1).join())) return;
  throw new Error(
    `模型输出 ${outputName} 形状不符（期望 1×1×${side}×${side} 或 1×${side}×${side}×1，实际 ${actual}；请确认使用的是标准 U2Net ONNX）`,
  );
}

async function toMaskBytes(
  values: Float32Array,
  { inputSize, minMaxNormalize }: ModelConfig,
): Promise<Uint8Array> {
  const plane = values.subarray(0, inputSize ** 2);
  const min = minMaxNormalize ? plane.reduce((a, b) => Math.min(a, b)) : 0;
  const max = minMaxNormalize ? plane.reduce((a, b) => Math.max(a, b)) : 1;
  // A flat output has no range to stretch; the divisor 1 then avoids a division by zero, and every
  // byte becomes 0.
  const factor = 255 / (max - min || 1);
  // Clamping matters where the output is not stretched: 1.2 becomes 255 and -0.1 becomes 0, where
  // a plain byte array would wrap around.
  const bytes = new Uint8ClampedArray(plane.length);
  await forEachStretch(plane.length, (start, end) => {
    for (let index = start; index < end; index++) bytes[index] = ((plane[index] ?? 0) - min) * factor;
  });
  return new Uint8Array(bytes.buffer);
}
