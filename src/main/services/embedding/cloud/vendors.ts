/** What each vendor's embedding service is sent, and where its answer holds the vector. */

import type { CloudAccess } from "@main/services/cloud";
import { CLOUD_ENDPOINTS, EMBEDDING } from "@shared/constants";
import type { EmbeddingCloudProvider } from "@shared/types";
import { signTencentTC3 } from "./tencent-signature";

export interface Vendor {
  /** As the user reads it in messages. */
  name: string;
  /** Where it is not the one of `CLOUD_MODELS`. */
  defaultModel?: string;
  imageBody(model: string, dataUri: string): object;
  textBody?(model: string, text: string): object;
  authorize(access: CloudAccess, payload: string | Blob): Promise<Record<string, string>>;
  /** Throws the vendor's own error where the answer has one. */
  readVector(answer: Answer): number[];
}

/** The members that are read of the three vendors' answers. */
export interface Answer {
  data?: { embedding?: unknown }[];
  error?: { message?: string };
  output?: { embeddings?: { embedding?: unknown }[] };
  message?: string;
  Response?: { Data?: unknown; Error?: { Message?: string } };
}

/** The call has succeeded and is paid for, and still its answer holds no vector that the library can store. */
export class UnusableAnswerError extends Error {}

const VENDORS: Record<EmbeddingCloudProvider, Vendor> = {
  volcengine: {
    name: "火山",
    imageBody: (model, dataUri) => ({ model, input: [dataUri] }),
    textBody: (model, text) => ({ model, input: { text } }),
    authorize: asBearer,
    readVector({ data, error }) {
      if (error) throw new Error(`火山 API 错误: ${error.message || JSON.stringify(error)}`);
      const vector = data?.[0]?.embedding;
      if (!isVector(vector)) throw new UnusableAnswerError("火山 API 没有返回识别结果");
      return vector;
    },
  },

  aliyun: {
    name: "阿里云",
    imageBody: (model, image) => aliyunBody(model, { image }),
    textBody: (model, text) => aliyunBody(model, { text }),
    authorize: asBearer,
    readVector(answer) {
      const vector = answer.output?.embeddings?.[0]?.embedding;
      if (isVector(vector)) return vector;
      if (answer.message) throw new Error(`阿里云 API 返回异常: ${answer.message}`);
      throw new UnusableAnswerError(`阿里云 API 返回异常: ${JSON.stringify(answer)}`);
    },
  },

  tencent: {
    name: "腾讯云",
    imageBody: (model, dataUri) => ({ Model: model, Input: dataUri }),
    async authorize({ apiKey, apiSecret, endpoint }, payload) {
      if (!apiSecret) throw new Error("腾讯云缺少 SecretKey");
      return signTencentTC3({
        secretId: apiKey,
        secretKey: apiSecret,
        host: new URL(endpoint).hostname,
        service: "hunyuan",
        payload,
        action: "GetEmbedding",
        version: "2023-09-01",
      });
    },
    readVector(answer) {
      const { Data: vector, Error: error } = answer.Response ?? {};
      if (error) throw new Error(`腾讯云 API 错误: ${error.Message || JSON.stringify(error)}`);
      if (!isVector(vector)) throw new UnusableAnswerError("腾讯云 API 没有返回识别结果");
      return vector;
    },
  },
};

/** What gateways at another path than Alibaba's own are sent. */
const ALIYUN_GATEWAY: Vendor = {
  ...VENDORS.aliyun,
  defaultModel: "multimodal-embedding-v1",
  imageBody: (model, image) => ({ model, input: { image } }),
  textBody: (model, text) => ({ model, input: { text } }),
};

export function vendorAt(provider: EmbeddingCloudProvider, endpoint: string): Vendor {
  const isGateway = provider === "aliyun" && pathOf(endpoint) !== pathOf(CLOUD_ENDPOINTS.aliyun);
  return isGateway ? ALIYUN_GATEWAY : VENDORS[provider];
}

export function assertCloudProvider(provider: string): asserts provider is EmbeddingCloudProvider {
  if (!Object.hasOwn(VENDORS, provider)) throw new Error(`不支持的云端提供商: ${provider}`);
}

function pathOf(endpoint: string): string | undefined {
  return URL.parse(endpoint)?.pathname.replace(/\/$/, "");
}

/** Unasked, the model answers with more numbers than the library stores. */
function aliyunBody(model: string, content: { image: string } | { text: string }): object {
  return { model, input: { contents: [content] }, parameters: { dimension: EMBEDDING.dim } };
}

async function asBearer({ apiKey }: CloudAccess): Promise<Record<string, string>> {
  return { Authorization: `Bearer ${apiKey}` };
}

/** Anything but numbers would be stored as NaN and never match a duplicate. */
function isVector(value: unknown): value is number[] {
  return Array.isArray(value) && value.length > 0 && value.every(Number.isFinite);
}
