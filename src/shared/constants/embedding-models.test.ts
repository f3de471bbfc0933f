/*
 * Guards the lookup of model tiers, the names of their vector spaces and the names of their files.
 */
import { describe, expect, it } from "vitest";
import { EMBEDDING_MODELS, embeddingSpecVersion, getEmbeddingModelSpec } from "./embedding-models";

describe("getEmbeddingModelSpec", () => {
  it("finds a tier by its id", () => {
    expect(getEmbeddingModelSpec("clip-b16q").vision.file).toBe("clip-b16-vision.onnx");
  });

  it.each(["", undefined, null, "clip-l14"])("falls back to the default tier for %j", (modelId) => {
    expect(getEmbeddingModelSpec(modelId).id).toBe("clip-b32q");
  });
});

describe("embeddingSpecVersion", () => {
  // The names are spelled out because libraries store them, and a changed one would trigger a
  // rebuild of the vectors. The last row shows that the older text belongs to the local model
  // only.
  it.each([
    ["local", "clip-b32q", "v2-content-norm"],
    ["local", "clip-b16q", "v3:local-clip-b16q"],
    ["cloud", "aliyun", "v3:cloud-aliyun"],
    ["cloud", "clip-b32q", "v3:cloud-clip-b32q"],
  ] as const)("names the %s model %s as existing libraries store it: %s", (kind, modelId, version) => {
    expect(embeddingSpecVersion(kind, modelId)).toBe(version);
  });
});

describe("EMBEDDING_MODELS", () => {
  it("never lets one download overwrite another", () => {
    const files = EMBEDDING_MODELS.flatMap(({ vision, text, tokenizer }) =>
      [vision, text, tokenizer.vocab, tokenizer.merges].map(({ file }) => file),
    );

    // The set drops repeated names, so a duplicate makes the two lists differ.
    expect(files).toEqual([...new Set(files)]);
  });
});
