// Exports of the model name their tensors a little differently.

import type { OnnxModel } from "@main/services/onnx";

type Names = Pick<OnnxModel, "inputNames" | "outputNames">;

export type TensorNames = ReturnType<typeof resolveTensorNames>;

export function resolveTensorNames(encoder: Names, decoder: Names) {
  const decoderInput = (hint: string) => requireName(decoder.inputNames, [hint], `decoder 输入 ${hint}`);
  return {
    image: requireName(encoder.inputNames, ["input_image", "image"], "encoder 输入"),
    encoded: requireName(encoder.outputNames, ["image_embeddings", "embedding"], "encoder 输出"),
    embedding: decoderInput("image_embeddings"),
    pointCoords: decoderInput("point_coords"),
    pointLabels: decoderInput("point_labels"),
    previousMask: decoderInput("mask_input"),
    hasPreviousMask: decoderInput("has_mask_input"),
    imageSize: decoderInput("orig_im_size"),
    masks: requireName(decoder.outputNames, ["masks"], "decoder 输出 masks"),
    score: requireName(decoder.outputNames, ["iou_predictions", "iou"], "decoder 输出 iou_predictions"),
    /** Without it, no click builds on the mask of the one before. */
    lowResMasks: findName(decoder.outputNames, ["low_res_masks", "low_res"]),
  };
}

function requireName(names: readonly string[], hints: string[], what: string): string {
  const name = findName(names, hints);
  if (!name)
    throw new Error(`SAM ${what} 未找到（期望 ${hints.join("/")}，实际 ${names.join(", ") || "无"}）`);
  return name;
}

/** A name that equals a hint wins over one that only contains a hint. */
function findName(names: readonly string[], hints: string[]): string | undefined {
  const containing = hints.flatMap((hint) => names.filter((name) => name.toLowerCase().includes(hint)));
  return hints.find((hint) => names.includes(hint)) ?? containing[0];
}
