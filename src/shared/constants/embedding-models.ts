import type { EmbeddingCloudProvider } from "@shared/types";
import { hostedModelUrl } from "./model-hosting";

export interface EmbeddingModelFileSpec {
  /** The file's name in the folder "models" of the user-data folder. */
  readonly file: string;
  readonly url: string;
  /** The expected digest in lower-case hex; "" leaves the download unverified. */
  readonly sha256: string;
  /** The download stops as soon as more than this has arrived. */
  readonly maxBytes: number;
}

/** One tier of the local embedding model. */
export interface EmbeddingModelSpec {
  readonly id: string;
  readonly label: string;
  readonly description: string;
  readonly kind: "local-clip";
  /** Length of a vector. */
  readonly dim: number;
  /** The square input edge of the image tower, in pixels. */
  readonly inputSize: number;
  readonly vision: EmbeddingModelFileSpec;
  readonly text: EmbeddingModelFileSpec;
  readonly tokenizer: { readonly vocab: EmbeddingModelFileSpec; readonly merges: EmbeddingModelFileSpec };
  readonly textLanguages: readonly string[];
  /** An installer may bring the image tower, so that the tier works without a download. */
  readonly builtinVision: boolean;
}

// The caps guard against an address that redirects to an oversized file.
export const CLIP_MODEL_MAX_BYTES = 300 * 1024 * 1024;
const CLIP_TEXT_MODEL_MAX_BYTES = 300 * 1024 * 1024;
const CLIP_TOKENIZER_MAX_BYTES = 10 * 1024 * 1024;

const CLIP_MODEL_REVISION = "main";

const clipB32Url = (file: string) =>
  hostedModelUrl("Xenova/clip-vit-base-patch32", file, CLIP_MODEL_REVISION);
const clipB16Url = (file: string) =>
  hostedModelUrl("Xenova/clip-vit-base-patch16", file, CLIP_MODEL_REVISION);

const CLIP_B32: EmbeddingModelSpec = {
  id: "clip-b32q",
  label: "省电档（速度优先 · 默认）",
  description: "识别速度最快、占用最小；适合图片量大（几万张以上）或配置一般的电脑，绝大多数场景已经够用。",
  kind: "local-clip",
  dim: 512,
  inputSize: 224,
  vision: {
    // Earlier versions stored their single model under this name.
    file: "clip-vit-b32.onnx",
    url: clipB32Url("onnx/vision_model_quantized.onnx"),
    sha256: "583fd1110a514667812fee7d684952aaf82a99b959760c8d7dca7e0ab9839299",
    maxBytes: CLIP_MODEL_MAX_BYTES,
  },
  text: {
    file: "clip-b32-text.onnx",
    url: clipB32Url("onnx/text_model_quantized.onnx"),
    sha256: "73baab855d406190da9faa498cfedf65f15cf309f4cc7385b7b032e6d08e5c3a",
    maxBytes: CLIP_TEXT_MODEL_MAX_BYTES,
  },
  tokenizer: {
    vocab: {
      file: "clip-b32-vocab.json",
      url: clipB32Url("vocab.json"),
      sha256: "5047b556ce86ccaf6aa22b3ffccfc52d391ea4accdab9c2f2407da5b742d4363",
      maxBytes: CLIP_TOKENIZER_MAX_BYTES,
    },
    merges: {
      file: "clip-b32-merges.txt",
      url: clipB32Url("merges.txt"),
      sha256: "9fd691f7c8039210e0fced15865466c65820d09b63988b0174bfe25de299051a",
      maxBytes: CLIP_TOKENIZER_MAX_BYTES,
    },
  },
  textLanguages: ["en"],
  builtinVision: true,
};

const CLIP_B16: EmbeddingModelSpec = {
  id: "clip-b16q",
  label: "均衡档（辨别力优先 · 推荐追求准确度时使用）",
  description:
    "对近似图案的细微差异更敏感，去重和打标更准确；识别耗时约为省电档 2 倍。切换后全图库会在后台自动重新识别一次。",
  kind: "local-clip",
  dim: 512,
  inputSize: 224,
  vision: {
    file: "clip-b16-vision.onnx",
    url: clipB16Url("onnx/vision_model_quantized.onnx"),
    sha256: "44eece4fe5fe4e0359a88268a327adf758633a1aade3917690b952bef1501f96",
    maxBytes: CLIP_MODEL_MAX_BYTES,
  },
  text: {
    file: "clip-b16-text.onnx",
    url: clipB16Url("onnx/text_model_quantized.onnx"),
    sha256: "9106b51e6c663a56b99182ec617c2b3d53577b037e7e24a7717eb78048a0c97a",
    maxBytes: CLIP_TEXT_MODEL_MAX_BYTES,
  },
  // Both tiers are published with the same tokenizer, so digests and caps are shared.
  tokenizer: {
    vocab: { ...CLIP_B32.tokenizer.vocab, file: "clip-b16-vocab.json", url: clipB16Url("vocab.json") },
    merges: { ...CLIP_B32.tokenizer.merges, file: "clip-b16-merges.txt", url: clipB16Url("merges.txt") },
  },
  textLanguages: ["en"],
  builtinVision: false,
};

/** All tiers give vectors of one length, so a switch recomputes the vectors but keeps their table. */
export const EMBEDDING_MODELS: readonly EmbeddingModelSpec[] = [CLIP_B32, CLIP_B16];

export const DEFAULT_EMBEDDING_MODEL_ID = CLIP_B32.id;

/** The single-file CLIP model that came before the tiers. */
export const EMBEDDING = { modelId: "clip-vit-b32-onnx", dim: 512, inputSize: 224 } as const;

/** The single-file download, for which the user may give another address; it is not verified. */
export const CLIP_MODEL_DOWNLOAD_URL = CLIP_B32.vision.url;
export const CLIP_MODEL_SHA256: string = "";

/** Used when a provider's configuration has no endpoint of its own. */
export const CLOUD_ENDPOINTS: Readonly<Record<EmbeddingCloudProvider, string>> = {
  volcengine: "https://ark.cn-beijing.volces.com/api/v3/embeddings",
  aliyun:
    "https://dashscope.aliyuncs.com/api/v1/services/embeddings/multimodal-embedding/multimodal-embedding",
  tencent: "https://hunyuan.tencentcloudapi.com",
};

/** Used when a provider's configuration names no model. */
export const CLOUD_MODELS: Readonly<Record<EmbeddingCloudProvider, string>> = {
  volcengine: "multimodal-embedding-v1",
  aliyun: "qwen3-vl-embedding",
  tencent: "hunyuan-embedding",
};

/** The tier with this id; the default tier for an absent or unknown one. */
export function getEmbeddingModelSpec(modelId?: string | null): EmbeddingModelSpec {
  return EMBEDDING_MODELS.find((model) => model.id === modelId) ?? CLIP_B32;
}

/**
 * Names the vector space of a local tier or a cloud provider. The library's vectors are rebuilt when
 * this differs from the text stored with them.
 */
export function embeddingSpecVersion(kind: "local" | "cloud", modelId: string): string {
  // Existing libraries carry this older text; a new one would force a rebuild on all of them.
  if (kind === "local" && modelId === CLIP_B32.id) return "v2-content-norm";
  return `v3:${kind}-${modelId}`;
}
