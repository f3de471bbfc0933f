/** Writes real ONNX models of a few hundred bytes, so that tests run the real inference runtime. */

/**
 * A picture of 224 × 224 becomes the mean colours of its 16 × 16 tiles, cut to 512 numbers: alike
 * pictures get alike vectors. A number fixes the batch size; a name leaves it open.
 */
export function imageTower(batch: Dimension = "batch"): Buffer {
  return model({
    inputs: [value("pixel_values", [batch, 3, 224, 224])],
    outputs: [value("image_embeds", [batch, 512])],
    constants: [constant("from", [0]), constant("to", [512]), constant("axis", [1])],
    nodes: [
      node(
        "AveragePool",
        ["pixel_values"],
        ["pooled"],
        ints("kernel_shape", [16, 16]),
        ints("strides", [16, 16]),
      ),
      node("Flatten", ["pooled"], ["flat"]),
      node("Slice", ["flat", "from", "to", "axis"], ["image_embeds"]),
    ],
  });
}

/**
 * 77 token ids become the number of times that each id, modulo 512, occurs among those the mask lets
 * through: texts with the same letters get alike vectors. Without pooling, each position keeps its own.
 */
export function textTower({ pooled = true } = {}): Buffer {
  const positions = [1, 77];
  return model({
    inputs: [value("input_ids", positions, INT64), value("attention_mask", positions, INT64)],
    outputs: [pooled ? value("text_embeds", [1, 512]) : value("positions", [...positions, 512])],
    constants: [
      constant("depth", [512]),
      constant("slots", [...Array(512).keys()]),
      constant("position_axis", [1]),
      constant("slot_axis", [2]),
    ],
    nodes: [
      node("Mod", ["input_ids", "depth"], ["wrapped"]),
      node("Unsqueeze", ["wrapped", "slot_axis"], ["ids"]),
      node("Unsqueeze", ["attention_mask", "slot_axis"], ["mask"]),
      node("Equal", ["ids", "slots"], ["matches"]),
      node("Cast", ["matches"], ["one_hot"], int("to", INT64)),
      node("Mul", ["one_hot", "mask"], ["masked"]),
      node("Cast", ["masked"], ["positions"], int("to", FLOAT)),
      node("ReduceSum", ["positions", "position_axis"], ["text_embeds"], int("keepdims", 0)),
    ],
  });
}

// The parts of a graph. The numbers are the field numbers and type codes of the ONNX format.

export type Dimension = number | string;

const FLOAT = 1;
export const INT64 = 7;

interface Graph {
  inputs: Buffer[];
  outputs: Buffer[];
  constants?: Buffer[];
  nodes: Buffer[];
}

export function model({ inputs, outputs, constants = [], nodes }: Graph): Buffer {
  const graph = message(
    ...fields(1, nodes),
    field(2, "tiny"),
    ...fields(5, constants),
    ...fields(11, inputs),
    ...fields(12, outputs),
  );
  return message(field(1, 8), field(7, graph), field(8, field(2, 13)));
}

export function node(operator: string, inputs: string[], outputs: string[], ...attributes: Buffer[]): Buffer {
  return message(...fields(1, inputs), ...fields(2, outputs), field(4, operator), ...fields(5, attributes));
}

export function int(name: string, number: number): Buffer {
  return message(field(1, name), field(3, number), field(20, 2));
}

export function ints(name: string, values: number[]): Buffer {
  return message(field(1, name), ...fields(8, values), field(20, 7));
}

export function value(name: string, dimensions: Dimension[], type = FLOAT): Buffer {
  const shape = dimensions.map((size) => field(typeof size === "string" ? 2 : 1, size));
  const tensor = message(field(1, type), field(2, message(...fields(1, shape))));
  return message(field(1, name), field(2, field(1, tensor)));
}

export function constant(name: string, values: number[]): Buffer {
  const raw = Buffer.from(BigInt64Array.from(values, BigInt).buffer);
  return message(field(1, values.length), field(2, INT64), field(8, name), field(9, raw));
}

export function floats(name: string, values: number[]): Buffer {
  const raw = Buffer.from(Float32Array.from(values).buffer);
  return message(field(1, values.length), field(2, FLOAT), field(8, name), field(9, raw));
}

// Protocol-buffer encoding.

type FieldValue = number | string | Buffer;

function message(...parts: Buffer[]): Buffer {
  return Buffer.concat(parts);
}

function fields(number: number, contents: FieldValue[]): Buffer[] {
  return contents.map((content) => field(number, content));
}

function field(number: number, content: FieldValue): Buffer {
  if (typeof content === "number") return message(varint(number << 3), varint(content));
  const bytes = typeof content === "string" ? Buffer.from(content) : content;
  return message(varint((number << 3) | 2), varint(bytes.length), bytes);
}

function varint(number: number): Buffer {
  const bytes: number[] = [];
  let rest = BigInt.asUintN(64, BigInt(number));
  for (; rest > 127n; rest >>= 7n) bytes.push(Number(rest & 127n) | 128);
  return Buffer.from([...bytes, Number(rest)]);
}
