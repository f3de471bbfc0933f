/*
 * Runs a segmentation model in two steps: a picture becomes an embedding, and the embedding with
 * some clicks becomes a mask. `init` has to come first, since both steps throw until the models
 * and their tensor names are set. The caller keeps the embedding and passes it to `decode` with
 * the size of the same picture, and may add the low-resolution mask of the round before. Both
 * steps take their scale from one function, so clicks land where the encoder saw them.
 */
import { onGround, STRONG_CONTRAST } from "@main/lib/ground";
import { stretchRaster, toRaster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import { logInfo } from "@main/services/logger";
import { gpuExecutionProviders, loadOnDevice, type OnnxModel, type OnnxTensor } from "@main/services/onnx";
import { fileNameOf } from "@shared/filename";
import type { InferenceDevice, PixelSize } from "@shared/types";
import { resolveTensorNames, type TensorNames } from "./tensor-names";

/** In the picture's pixels. Label 1 marks the object, 0 an area to leave out. */
export interface SamPoint {
  x: number;
  y: number;
  label: 0 | 1;
}

/**
 * Width and height are those of the mask as the decoder gave it, so a caller has to scale to the
 * picture if they differ.
 */
export interface SamDecodeResult extends PixelSize {
  /** One byte for each pixel, 0 or 1. */
  mask: Uint8Array;
  /** The model's own estimate of how well the mask fits, 0 to 1. */
  score: number;
  /** For the next round on the same picture; empty when the decoder gives none. */
  lowResMask: Float32Array;
}

/** The longer side of the encoder's input. */
const SAM_INPUT_SIZE = 1024;
/** The model was trained to expect this in the place of a box when it is given points only. */
const PADDING_POINT = { x: 0, y: 0, label: -1 };

/** MobileSAM's two halves: the slow encoder sees a picture once, the quick decoder answers each click on it. */
export class SamOnnxProvider {
  readonly id: string;
  /**
   * A wish until `init` has run, then the device on which the encoder was really loaded.
   */
  device: InferenceDevice = gpuExecutionProviders().length > 0 ? "gpu" : "cpu";
  private encoder: OnnxModel | null = null;
  private decoder: OnnxModel | null = null;
  private names: TensorNames | null = null;

  constructor(
    private readonly encoderPath: string,
    private readonly decoderPath: string,
  ) {
    this.id = `local-sam:${fileNameOf(encoderPath)}+${fileNameOf(decoderPath)}`;
  }

  async init(): Promise<void> {
    const { encoderPath, decoderPath } = this;
    if (!encoderPath || !decoderPath) throw new Error("未配置分割模型路径（encoder/decoder 双文件）");
    try {
      const { model, device } = await loadOnDevice(encoderPath, this.device, "segment");
      this.encoder = model;
      this.device = device;
      // Asks for the device that the encoder ended up on, not for the one first wished for.
      this.decoder = (await loadOnDevice(decoderPath, device, "segment")).model;
      this.names = resolveTensorNames(this.encoder, this.decoder);
    } catch (error) {
      // The encoder may be loaded already when the decoder or a tensor name fails, and would
      // otherwise stay in memory.
      await this.dispose();
      throw error;
    }
    logInfo("MAIN", `[segment] SAM 就绪 device=${this.device} encoder=${encoderPath} decoder=${decoderPath}`);
  }

  /** The encoder normalises and pads by itself: it gets plain bytes, in the picture's own proportions. */
  async encode(buf: Buffer): Promise<OnnxTensor> {
    const { encoder, names } = this;
    if (!encoder || !names) throw new Error("分割模型未初始化");

    // Turns the picture upright by its EXIF orientation first, so clicks and size must refer to
    // the upright picture.
    const picture = await onGround(await toRaster(sharp(buf).autoOrient()), STRONG_CONTRAST);
    const scale = inputScale(picture);
    // 1080 × 720 becomes 1024 × 683, and smaller pictures are enlarged. The lower limit keeps a
    // very thin picture from rounding to 0: 4096 × 1 would give a height of 0.25.
    const width = Math.max(1, Math.round(picture.width * scale));
    const height = Math.max(1, Math.round(picture.height * scale));
    const { data } = await stretchRaster(picture, { width, height });

    // Rows first and channels last, without a batch dimension. The values stay in the range 0 to
    // 255.
    const image = { data: new Float32Array(data), dims: [height, width, 3] };
    const embedding = (await encoder.fetch({ [names.image]: image }, [names.encoded]))[names.encoded];
    if (!embedding) throw new Error(`encoder 输出缺失：${names.encoded}`);
    return embedding;
  }

  /**
   * Keeps no clicks between calls: `points` must hold all that are to count, earlier ones
   * included.
   */
  async decode(
    embedding: OnnxTensor,
    points: readonly SamPoint[],
    size: PixelSize,
    prevLowResMask?: Float32Array,
  ): Promise<SamDecodeResult> {
    const { decoder, names } = this;
    if (!decoder || !names) throw new Error("分割模型未初始化");
    if (points.length === 0) throw new Error("至少需要一个点击点");

    // The size goes in as height before width, in picture pixels, while the points are scaled to
    // the encoder's input.
    const feeds = {
      [names.embedding]: embedding,
      [names.imageSize]: tensorOf([size.height, size.width], [2]),
      ...pointFeeds(names, points, inputScale(size)),
      ...previousMaskFeeds(names, embedding, prevLowResMask),
    };
    const { masks, score, lowResMasks } = names;
    const outputs = await decoder.fetch(feeds, lowResMasks ? [masks, score, lowResMasks] : [masks, score]);
    // Only the mask is indispensable. A missing score becomes 0, and a missing low-resolution mask
    // an empty array, which the next round treats as none.
    if (!outputs[masks]) throw new Error(`decoder 输出缺失：${masks}`);
    return {
      ...toMask(outputs[masks]),
      score: outputs[score]?.data[0] ?? 0,
      lowResMask: outputs[lowResMasks ?? ""]?.data ?? new Float32Array(),
    };
  }

  async dispose(): Promise<void> {
    const models = [this.encoder, this.decoder];
    // Cleared before the release is awaited, so that a call made meanwhile throws instead of
    // starting on a model that is going away. A second `dispose` finds nothing to release.
    this.encoder = null;
    this.decoder = null;
    await Promise.all(models.map((model) => model?.release()));
  }
}

function inputScale({ width, height }: PixelSize): number {
  return SAM_INPUT_SIZE / Math.max(width, height);
}

/**
 * One click at (540, 360) in a picture of 1080 × 720 gives the coordinates 512, 341.3, 0, 0 and
 * the labels 1, -1.
 */
function pointFeeds(names: TensorNames, clicks: readonly SamPoint[], scale: number) {
  const points = [...clicks, PADDING_POINT];
  const coords = points.flatMap(({ x, y }) => [x * scale, y * scale]);
  const labels = points.map(({ label }) => label);
  return {
    [names.pointCoords]: tensorOf(coords, [1, points.length, 2]),
    [names.pointLabels]: tensorOf(labels, [1, points.length]),
  };
}

/**
 * The mask's sides are four times those of the embedding: 64 × 64 asks for 256 × 256. Both inputs
 * are fed each time; without a previous mask of exactly that length, zeros go in and the flag is
 * 0.
 */
function previousMaskFeeds(names: TensorNames, embedding: OnnxTensor, previous?: Float32Array) {
  const [height, width] = embedding.dims.slice(-2).map((side) => 4 * side);
  if (!height || !width) throw new Error(`image_embeddings 维度异常：${JSON.stringify(embedding.dims)}`);
  const isUsable = previous?.length === height * width;
  return {
    [names.previousMask]: {
      data: isUsable ? previous : new Float32Array(height * width),
      dims: [1, 1, height, width],
    },
    [names.hasPreviousMask]: tensorOf([isUsable ? 1 : 0], [1]),
  };
}

function tensorOf(values: number[], dims: number[]): OnnxTensor {
  return { data: Float32Array.from(values), dims };
}

function toMask({ data: logits, dims }: OnnxTensor<Float32Array>) {
  const [height, width] = dims.slice(-2);
  if (height === undefined || width === undefined) throw new Error(`masks 维度异常：${JSON.stringify(dims)}`);
  // Output with several masks for one picture fails here too, as its length is a multiple of one
  // mask's.
  if (logits.length !== width * height)
    throw new Error(`masks 数据量不符：${logits.length} ≠ ${width * height}`);

  const mask = new Uint8Array(logits.length);
  // The values are logits, so 0 is the even chance, and only what lies above it counts as object.
  for (let index = 0; index < mask.length; index++) mask[index] = (logits[index] ?? 0) > 0 ? 1 : 0;
  return { mask, width, height };
}
