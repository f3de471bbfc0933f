import { hostedModelUrl } from "./model-hosting";

export const REMOVEBG_MODEL_MAX_BYTES = 300 * 1024 * 1024;

export interface RemoveBgModelSpec {
  /** The model is stored as "removebg/{id}.onnx" in the user-data folder. */
  readonly id: string;
  readonly label: string;
  readonly url: string;
  /** The square input edge in pixels. */
  readonly inputSize: number;
  /** The expected digest in lower-case hex; "" leaves the download unverified. */
  readonly sha256: string;
  /** Selects how the input is normalised and how the output becomes a mask. */
  readonly protocol: "rmbg14" | "u2net";
}

/** Stands wherever the default model is offered: a seller's use is commercial. */
export const REMOVEBG_LICENCE_NOTE =
  "默认的抠图组件 RMBG-1.4 仅限非商业使用；商用请到「设置 → 智能功能 → 一键抠图」下载 U2Net。";

/** The first is the default. */
export const REMOVEBG_BUILTIN_MODELS: readonly [RemoveBgModelSpec, ...RemoveBgModelSpec[]] = [
  {
    id: "rmbg14-onnx",
    label: "RMBG-1.4（Bria 通用抠图，仅限非商业使用，172MB）",
    url: hostedModelUrl("briaai/RMBG-1.4", "onnx/model.onnx", "2ceba5a5efaec153162aedea169f76caf9b46cf8"),
    inputSize: 1024,
    sha256: "8cafcf770b06757c4eaced21b1a88e57fd2b66de01b8045f35f01535ba742e0f",
    protocol: "rmbg14",
  },
  {
    id: "u2net-onnx",
    label: "U2Net（通用主体抠图，可商用，176MB）",
    url: "https://github.com/danielgatis/rembg/releases/download/v0.0.0/u2net.onnx",
    inputSize: 320,
    sha256: "8d10d2f3bb75ae3b6d527c77944fc5e7dcd94b29809d47a739a7a728a912b491",
    protocol: "u2net",
  },
];
