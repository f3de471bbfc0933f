/** Tiny stand-ins for the models of the image tools. They take and give the tensors of the real ones. */
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomically } from "@main/lib/files";
import { REMOVEBG_BUILTIN_MODELS, SEGMENT_BUILTIN_MODELS, SUPERRES_BUILTIN_MODELS } from "@shared/constants";
import { shell } from "@shell/index";
import { afterTest } from "./cleanup";
import { constant, floats, INT64, int, ints, model, node, value } from "./onnx";

/**
 * For `startApp({ userData })`: the application finds upscaling, background removal and the point pick
 * installed.
 */
export async function installToolModels(userDataDir: string): Promise<void> {
  const files = {
    [`superres/${SUPERRES_BUILTIN_MODELS[0].id}.onnx`]: upscaler(),
    [`removebg/${REMOVEBG_BUILTIN_MODELS[0].id}.onnx`]: whiteRemover(),
    [`segment/${SEGMENT_BUILTIN_MODELS.encoder.file}`]: samEncoder(),
    [`segment/${SEGMENT_BUILTIN_MODELS.decoder.file}`]: samDecoder(),
  };
  for (const [path, bytes] of Object.entries(files))
    await writeFileAtomically(join(userDataDir, path), bytes);
}

/** For unit tests, after `openTestDb`: the service works until the test has ended. */
export async function useToolModel(service: { reload(): Promise<{ available: boolean }> }): Promise<void> {
  const { userDataDir } = shell.info;
  await installToolModels(userDataDir);
  afterTest(async () => {
    // A mere release would leave the next test a capability that still says "available".
    for (const folder of ["superres", "removebg", "segment"])
      await rm(join(userDataDir, folder), { recursive: true, force: true });
    await service.reload();
  });
  await service.reload();
}

/** Repeats every pixel. With `reachPx`, a pixel first becomes the brightest within that distance. */
export function upscaler({ scale = 4, reachPx = 0 } = {}): Buffer {
  const window = 2 * reachPx + 1;
  return model({
    inputs: [value("input", [1, 3, "height", "width"])],
    outputs: [value("output", [1, 3, "enlarged_height", "enlarged_width"])],
    constants: [floats("scales", [1, 1, scale, scale])],
    nodes: [
      node(
        "MaxPool",
        ["input"],
        ["spread"],
        ints("kernel_shape", [window, window]),
        ints("pads", Array(4).fill(reachPx)),
      ),
      node("Resize", ["spread", "", "scales"], ["output"]),
    ],
  });
}

/** Takes whatever is nearly white for the background. */
export function whiteRemover(protocol: "rmbg14" | "u2net" = "rmbg14"): Buffer {
  const [side, nearlyWhite] = protocol === "rmbg14" ? [1024, 0.35] : [320, 1.6];
  return model({
    inputs: [value("input", [1, 3, side, side])],
    outputs: [value("output", [1, 1, side, side])],
    constants: [floats("nearly_white", [nearlyWhite]), floats("steepness", [60])],
    nodes: [
      node("ReduceMin", ["input"], ["darkest"], ints("axes", [1])),
      node("Sub", ["nearly_white", "darkest"], ["ink"]),
      node("Mul", ["ink", "steepness"], ["logits"]),
      node("Sigmoid", ["logits"], ["output"]),
    ],
  });
}

/** Takes the colour of the top left corner for the background, and like the real ones needs some contrast to it. */
export function cornerRemover(): Buffer {
  return model({
    inputs: [value("input", [1, 3, 1024, 1024])],
    outputs: [value("output", [1, 1, 1024, 1024])],
    constants: [
      constant("from", [0, 0]),
      constant("to", [1, 1]),
      constant("plane_axes", [2, 3]),
      floats("faint", [0.25]),
      floats("steepness", [60]),
    ],
    nodes: [
      node("Slice", ["input", "from", "to", "plane_axes"], ["corner"]),
      node("Sub", ["input", "corner"], ["difference"]),
      node("Abs", ["difference"], ["distance"]),
      node("ReduceMax", ["distance"], ["contrast"], ints("axes", [1])),
      node("Sub", ["contrast", "faint"], ["ink"]),
      node("Mul", ["ink", "steepness"], ["logits"]),
      node("Sigmoid", ["logits"], ["output"]),
    ],
  });
}

/** Pads the picture to 1024 × 1024, as MobileSAM does, and keeps the mean colours of its 4 × 4 tiles. */
export function samEncoder(): Buffer {
  return model({
    inputs: [value("input_image", ["height", "width", 3])],
    outputs: [value("image_embeddings", [1, 3, 256, 256])],
    constants: [
      constant("first", [0]),
      constant("none", [0, 0, 0, 0]),
      constant("square", [1, 3, 1024, 1024]),
    ],
    nodes: [
      node("Transpose", ["input_image"], ["planes"], ints("perm", [2, 0, 1])),
      node("Unsqueeze", ["planes", "first"], ["batch"]),
      node("Shape", ["batch"], ["shape"]),
      node("Sub", ["square", "shape"], ["missing"]),
      node("Concat", ["none", "missing"], ["pads"], int("axis", 0)),
      node("Pad", ["batch", "pads"], ["padded"]),
      node(
        "AveragePool",
        ["padded"],
        ["image_embeddings"],
        ints("kernel_shape", [4, 4]),
        ints("strides", [4, 4]),
      ),
    ],
  });
}

/**
 * Picks everything that has the colour under the first point. Like MobileSAM it takes the padding off by
 * the proportions of `orig_im_size`. Its score tells what it was fed: 0.5, plus 0.001 times the sum of the
 * labels, plus 0.25 with a previous mask.
 */
export function samDecoder(): Buffer {
  const maskOfColour = [
    node("Reshape", ["point_coords", "flat"], ["coords"]),
    node("Gather", ["coords", "y_then_x"], ["click"]),
    node("Div", ["click", "tile"], ["click_in_tiles"]),
    node("Cast", ["click_in_tiles"], ["from"], int("to", INT64)),
    node("Add", ["from", "one"], ["to"]),
    node("Slice", ["image_embeddings", "from", "to", "plane_axes"], ["colour"]),
    node("Sub", ["image_embeddings", "colour"], ["difference"]),
    node("ReduceL1", ["difference"], ["distance"], ints("axes", [1])),
    node("Sub", ["tolerance", "distance"], ["logits"]),
    node("Resize", ["logits", "", "to_square"], ["low_res_masks"]),
  ];
  const inOriginalSize = [
    node("ReduceMax", ["orig_im_size"], ["long_side"]),
    node("Div", ["orig_im_size", "long_side"], ["proportions"]),
    node("Mul", ["proportions", "side"], ["filled"]),
    node("Round", ["filled"], ["rounded"]),
    node("Cast", ["rounded"], ["unpadded_size"], int("to", INT64)),
    node("Slice", ["low_res_masks", "origin", "unpadded_size", "plane_axes"], ["unpadded"]),
    node("Cast", ["orig_im_size"], ["size"], int("to", INT64)),
    node("Concat", ["one", "one", "size"], ["shape"], int("axis", 0)),
    node("Resize", ["unpadded", "", "", "shape"], ["masks"]),
  ];
  const score = [
    node("ReduceSum", ["point_labels"], ["label_sum"]),
    node("Mul", ["label_sum", "per_label"], ["for_labels"]),
    node("Mul", ["has_mask_input", "per_mask"], ["for_mask"]),
    node("Sum", ["base", "for_labels", "for_mask"], ["iou_predictions"]),
  ];
  return model({
    inputs: [
      value("image_embeddings", [1, 3, 256, 256]),
      value("point_coords", [1, "points", 2]),
      value("point_labels", [1, "points"]),
      value("mask_input", [1, 1, 1024, 1024]),
      value("has_mask_input", [1]),
      value("orig_im_size", [2]),
    ],
    outputs: [
      value("masks", [1, 1, "height", "width"]),
      value("iou_predictions", [1, 1]),
      value("low_res_masks", [1, 1, 1024, 1024]),
    ],
    constants: [
      constant("flat", [-1]),
      constant("y_then_x", [1, 0]),
      constant("one", [1]),
      constant("origin", [0, 0]),
      constant("plane_axes", [2, 3]),
      floats("tile", [4]),
      floats("tolerance", [120]),
      floats("to_square", [1, 1, 4, 4]),
      floats("side", [1024]),
      floats("base", [0.5]),
      floats("per_label", [0.001]),
      floats("per_mask", [0.25]),
    ],
    nodes: [...maskOfColour, ...inOriginalSize, ...score],
  });
}
