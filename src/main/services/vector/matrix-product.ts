// A hundred million dot products take a minute in JavaScript and well under a second as matrix products, which
// the inference runtime computes on a thread of its own.
import { OnnxModel } from "@main/services/onnx";
import { EMBEDDING } from "@shared/constants";

/** An ONNX model of one node and no weights: `products = Gemm(rows, columns, transB = 1)`. */
export const MATRIX_PRODUCT = Buffer.from(
  "CAg6iwEKLgoEcm93cwoHY29sdW1ucxIIcHJvZHVjdHMiBEdlbW0qDQoGdHJhbnNCGAGgAQISBHRpbnlaGAoEcm93cxIQCg4IARIKCgMSAW4KAxIBZFobCgdjb2x1bW5zEhAKDggBEgoKAxIBbQoDEgFkYhwKCHByb2R1Y3RzEhAKDggBEgoKAxIBbgoDEgFtQgIQDQ==",
  "base64",
);

/** Vectors on either side of one product, whose result then takes 4 MB. */
export const BLOCK_SIZE = 1024;
/** The runtime adds in single precision, which is off by less than a tenth of this. */
export const ROUNDING_MARGIN = 1e-3;

export interface Matrix {
  data: Float32Array;
  dims: [rows: number, length: number];
}

/** Every row's dot product with every column: the first row's come first. */
export type Multiply = (rows: Matrix, columns: Matrix) => Promise<Float32Array>;

/** The runtime is started at the first product. */
export async function withMatrixProduct<Result>(
  work: (multiply: Multiply) => Promise<Result>,
): Promise<Result> {
  let model: OnnxModel | undefined;
  try {
    return await work(async (rows, columns) => {
      model ??= await OnnxModel.load(MATRIX_PRODUCT, {});
      return (await model.run({ rows, columns })).data;
    });
  } finally {
    await model?.release();
  }
}

export function toMatrix(vectors: readonly Float32Array[]): Matrix {
  const data = new Float32Array(vectors.length * EMBEDDING.dim);
  for (const [row, vec] of vectors.entries()) data.set(vec.subarray(0, EMBEDDING.dim), row * EMBEDDING.dim);
  return { data, dims: [vectors.length, EMBEDDING.dim] };
}

export type Entry = [imageId: number, vec: Float32Array];

/** As large as one side of a product; the last may be smaller. */
export async function* inBlocks(slices: AsyncIterable<Map<number, Float32Array>>): AsyncIterable<Entry[]> {
  const waiting: Entry[] = [];
  for await (const slice of slices) {
    waiting.push(...slice);
    if (waiting.length >= BLOCK_SIZE) yield waiting.splice(0);
  }
  if (waiting.length > 0) yield waiting;
}
