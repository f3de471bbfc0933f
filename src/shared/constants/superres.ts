import type { SuperResScale } from "@shared/types";
import { hostedModelUrl } from "./model-hosting";

export const SUPERRES_SCALES: readonly SuperResScale[] = [2, 3, 4];

/**
 * The edge of one inference tile in pixels; it peaks at 2 to 3 GB with the 4× general model. A 512-pixel
 * tile needs 8 to 12 GB, and the runtime ends the process, with no error to catch, when memory runs out.
 */
export const SUPERRES_TILE = 256;

/** Neighbouring tiles overlap by this many pixels to hide the seams. */
export const SUPERRES_TILE_OVERLAP = 16;

/** The budget of the full-size RGB canvas on which tiles are assembled. It limits the input's edge. */
export const SUPERRES_MAX_CANVAS_BYTES = 1024 * 1024 * 1024;

export const SUPERRES_MODEL_MAX_BYTES = 300 * 1024 * 1024;

export interface SuperResModelSpec {
  /** The model is stored as "superres/{id}.onnx" in the user-data folder. */
  readonly id: string;
  readonly label: string;
  readonly url: string;
  readonly nativeScale: SuperResScale;
  /** The expected digest in lower-case hex; "" leaves the download unverified. */
  readonly sha256: string;
}

/** The first is the default. All have a dynamic input shape and run tile by tile. */
export const SUPERRES_BUILTIN_MODELS: readonly [SuperResModelSpec, ...SuperResModelSpec[]] = [
  {
    id: "real-esrgan-x4plus-onnx",
    label: "Real-ESRGAN x4plus（4×，照片通用）",
    url: hostedModelUrl("othytenk/realesrgan-x4plus", "realesrgan_x4plus.onnx"),
    nativeScale: 4,
    sha256: "ec90f9f71386729be0d7ffb324ac4c61a55f3539c8e7ff42ab57984952005ce9",
  },
  {
    id: "real-esrgan-x4-anime-onnx",
    label: "Real-ESRGAN anime 4B32F（4×，动漫/线稿，轻量）",
    url: hostedModelUrl(
      "deepghs/imgutils-models",
      "real_esrgan/RealESRGAN_x4plus_anime_4B32F.onnx",
      "35e0ed8f35ce0dbea674568161a48b31ba7d2a99",
    ),
    nativeScale: 4,
    sha256: "2208c7ae8db793330abf1248fbce15585ad317e921c456265572836b92926c9a",
  },
];

/** Used when a provider's configuration has no endpoint of its own. "custom-http" has no default. */
export const SUPERRES_CLOUD_ENDPOINTS = {
  volcengine: "https://visual.volcengineapi.com",
  aliyun: "https://dashscope.aliyuncs.com",
} as const;

export const SUPERRES_CLOUD_MODELS = {
  /** The service's `req_key` rather than a model name. */
  volcengine: "lens_nnsr2_pic_common",
  aliyun: "wanx2.1-imageedit",
} as const;
