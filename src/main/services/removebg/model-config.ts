import type { RemoveBgModelSpec } from "@shared/constants";

/** How a family of models wants its input, and how its output becomes a mask. */
export interface ModelConfig {
  protocol: RemoveBgModelSpec["protocol"];
  inputSize: number;
  /** For red, green and blue, on values from 0 to 1. */
  mean: readonly [number, number, number];
  std: readonly [number, number, number];
  /** Whether the output is stretched from its own minimum to its own maximum. */
  minMaxNormalize: boolean;
  outputCandidates: readonly string[];
}

export type RemoveBgModelDef = Pick<RemoveBgModelSpec, "id" | "inputSize"> &
  Partial<Pick<RemoveBgModelSpec, "protocol">>;

const U2NET_DEFAULT: ModelConfig = {
  protocol: "u2net",
  inputSize: 320,
  mean: [0.485, 0.456, 0.406],
  std: [0.229, 0.224, 0.225],
  minMaxNormalize: true,
  outputCandidates: ["output", "d0", "1893", "last_conv.1893", "conv107_1", "prediction"],
};

const RMBG14_DEFAULT: ModelConfig = {
  protocol: "rmbg14",
  inputSize: 1024,
  mean: [0.5, 0.5, 0.5],
  std: [1, 1, 1],
  minMaxNormalize: false,
  outputCandidates: [
    "output",
    "activation_412",
    "Convolution745",
    "conv2d_69",
    "sigmoid",
    "Sigmoid",
    "output_0",
    "prediction",
  ],
};

/**
 * A file of the user's own has no definition, and tells its family only by its path. One that tells none is
 * taken for RMBG, which is published as "model.onnx".
 */
export function resolveModelConfig(modelPath: string, definition?: RemoveBgModelDef): ModelConfig {
  const family = familyOf(`${definition?.id ?? ""}${modelPath}`, definition);
  return { ...family, inputSize: definition?.inputSize ?? family.inputSize };
}

function familyOf(name: string, definition?: RemoveBgModelDef): ModelConfig {
  if (definition?.protocol === "rmbg14" || /rmbg/i.test(name)) return RMBG14_DEFAULT;
  if (definition?.protocol === "u2net" || /u2net|u-2-net/i.test(name)) return U2NET_DEFAULT;
  return definition && definition.inputSize < 800 ? U2NET_DEFAULT : RMBG14_DEFAULT;
}
